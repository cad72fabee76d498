export * from './room-ai-files'
export * from './room-file'
export * from './room-image'
