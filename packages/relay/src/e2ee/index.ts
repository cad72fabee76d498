// End-to-end encryption between a device ("mobile") and the PC that it controls ("desktop").
export * from './auth'
export * from './client-session'
export * from './host-session'
