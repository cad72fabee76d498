export * from './api'
export * from './attachment'
export * from './safe-file-name'
