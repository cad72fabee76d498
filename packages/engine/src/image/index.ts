export type { ImageWorld } from './image-world'
export type { LocalImageWorld } from './local-image-world'
export type { VideoToolsWorld } from './video-tools-world'
