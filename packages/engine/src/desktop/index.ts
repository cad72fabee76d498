export type { LeaseRefusal } from './desktop-lease'
export type { EngineDesktop, LeasePair } from './engine-desktop'
