export * from './api'
export * from './mod'
