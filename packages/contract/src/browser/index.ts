export * from './address'
export * from './meeting-pages'
export * from './state'
