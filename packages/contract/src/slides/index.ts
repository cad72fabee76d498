export * from './api'
export * from './deck'
export * from './slide-go'
export * from './slide-op'
