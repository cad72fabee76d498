export * from './api'
export * from './design-edit'
export * from './design-frame'
