export * from './added-server'
export * from './api'
export * from './tool-switch'
