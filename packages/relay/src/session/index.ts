export { deviceParams } from './device-params'
export * from './device-session'
export { withoutPages } from './small-results'
