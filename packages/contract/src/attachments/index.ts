export * from './api'
export * from './attachment'
