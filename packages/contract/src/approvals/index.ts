export * from './api'
export * from './approval'
export * from './connector-tool'
export * from './decide-params'
