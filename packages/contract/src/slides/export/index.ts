export * from './deck-html'
export * from './read-deck-pages'
export * from './texts'
