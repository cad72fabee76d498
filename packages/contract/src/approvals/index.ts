export * from './api'
export * from './approval'
export * from './connector-tool'
