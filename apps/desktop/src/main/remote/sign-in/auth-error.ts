/**
 * Carries one of four sign-in failure codes, repeated as the message.
 */
export class AuthError extends Error {
  constructor(readonly code: 'cancelled' | 'state_mismatch' | 'timeout' | 'exchange_failed') {
    super(code)
  }
}
