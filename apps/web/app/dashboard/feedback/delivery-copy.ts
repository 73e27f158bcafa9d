/** Stored as the row's `last_error`, which the dialog shows. */
export const DELIVERY_COPY = {
  otherAccount: 'Sign in to the account that saved this feedback.',
  draft: 'Feedback has not been submitted.',
  unreadable: 'This feedback could not be read. Your saved draft remains on this device.',
  queued: 'Queued for delivery. Zenqo will retry automatically.',
  expired: 'Delivery could not be confirmed in time. Retrying could send a duplicate. Your saved message remains here.',
  failed: 'Feedback could not be delivered. Your draft is still here. Try again.',
  offline: 'Saved on this device. Zenqo will retry when you are connected.',
}
