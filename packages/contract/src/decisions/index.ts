export * from './api'
export * from './decisions'
