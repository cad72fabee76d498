export type { AppStore } from './app-store'
