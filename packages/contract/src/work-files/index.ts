export * from './api'
export * from './canvas-places'
export * from './work-file'
