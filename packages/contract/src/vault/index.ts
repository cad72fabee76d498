export * from './api'
export * from './secret-request'
