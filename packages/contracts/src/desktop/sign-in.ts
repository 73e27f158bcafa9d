/** The one-time session nonce that ends a sign-in in the system's browser. */
export interface SessionNonceDelivery {
  nonce: string
  deliveryId: string
}

export type AuthRejectionReason = 'not-invited' | 'wrong-account' | 'error'

export interface AuthRejectionDelivery {
  reason: AuthRejectionReason
  deliveryId: string
  attemptId: string
}

export type LoginProvider = 'google' | 'azure'
