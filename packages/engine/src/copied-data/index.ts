export { CopiedData } from './copied-data'
