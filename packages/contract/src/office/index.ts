export * from './api'
export * from './office-view'
