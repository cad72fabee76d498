export * from './api'
export * from './team-directory'
