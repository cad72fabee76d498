export * from './folder-boards'
export * from './folder-watch'
