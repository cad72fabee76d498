export * from './address'
export * from './meeting-pages'
export * from './secret-field'
export * from './state'
