export type * from './api'
export * from './google-account'
export * from './mailbox'
