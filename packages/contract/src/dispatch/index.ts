export * from './dispatch-view'
