export * from './api'
export * from './business-card'
