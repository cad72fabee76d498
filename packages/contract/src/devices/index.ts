export * from './allowed'
export * from './records'
export * from './reply-parts'
