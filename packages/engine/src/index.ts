export {
  batchSteps,
  commandReads,
  type DesktopTarget,
  type DesktopTargets,
  dangerousKeys,
  desktopCommand,
  keyCombo,
} from './approvals'
export { createEngine } from './assembly/create-engine'
export type { Engine } from './assembly/engine'
export type { EngineWorld } from './assembly/engine-world'
export { pcIdFor } from './assembly/pc-id'
export { type EngineBrowser, startBrowserEndpoint } from './browser'
export { bounded, TimedOut } from './core'
export type { EngineDesktop, LeasePair, LeaseRefusal } from './desktop'
export { readGoogleClient } from './google'
export type { PcJobPeer, PcJobRow, PcJobServer, PcJobSide, PcJobState, PcJobStatus } from './image'
export { LOCAL_MODELS } from './image'
export { meetingModels, SPEECH_MODELS, STT_PACKAGES } from './meeting'
export { NetworkDaemon, type NetworkPlaces } from './network'
export type { MainPc, RemoteHost } from './remote'
export {
  type ClientConfig,
  createRoomLive,
  createRoomServer,
  type Emulators,
  type RoomFilesCall,
  type RoomServer,
  type StoreToken,
} from './rooms'
export type { SpawnPty } from './terminal'
export { type ToolServer, toolServer, toolText } from './tool-servers'
export type { VaultBrowser } from './vault'
export { type Sealer, safeStorageCardKeys, safeStorageGithubToken, safeStorageVault } from './vault'
