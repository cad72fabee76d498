// End-to-end encryption between a device ("mobile") and the PC that it controls ("desktop").
export * from './auth'
export * from './client-session'
export { sealedLength } from './frame'
export * from './host-session'
