export * from './sample-deck'
