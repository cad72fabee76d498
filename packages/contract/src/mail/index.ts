export type * from './api'
export * from './autopilot'
export * from './reply-card'
