export * from './api'
export * from './glance'
