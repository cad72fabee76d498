export type { ImageWorld } from './image-world'
export { LOCAL_MODELS } from './local/catalog'
export type { LocalImageWorld } from './local-image-world'
export type { VideoToolsWorld } from './video-tools-world'
