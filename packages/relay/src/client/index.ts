export * from './relay-connection'
export * from './request-pairing'
