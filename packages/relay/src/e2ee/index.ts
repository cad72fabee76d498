// End-to-end encryption between a device ("mobile") and the PC that it drives ("desktop").
export * from './auth'
export * from './client-session'
export * from './host-session'
