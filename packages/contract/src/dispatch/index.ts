export * from './api'
export * from './dispatch-view'
