export * from './api'
export * from './run-langs'
export * from './terminal-view'
