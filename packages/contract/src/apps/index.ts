export * from './api'
export * from './built-in-app'
