export * from './library'
export * from './project-files'
export * from './texts'
