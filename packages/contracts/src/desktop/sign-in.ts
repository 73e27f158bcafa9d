/** The one-time session nonce that ends a sign-in in the system's browser. */
export interface SessionNonceDelivery {
  nonce: string
  deliveryId: string
}

export const AUTH_REJECTION_REASONS = ['not-invited', 'wrong-account', 'error'] as const
export type AuthRejectionReason = (typeof AUTH_REJECTION_REASONS)[number]

export interface AuthRejectionDelivery {
  reason: AuthRejectionReason
  deliveryId: string
  attemptId: string
}

export type LoginProvider = 'google' | 'azure'
