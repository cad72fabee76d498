export * from './api'
export * from './automation'
export * from './checks-view'
