export * from './basics'
export * from './wire'
