export * from './policy'
export * from './protocol'
