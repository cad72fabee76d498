export * from './device-session'
