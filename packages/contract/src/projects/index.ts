export * from './api'
export * from './project'
