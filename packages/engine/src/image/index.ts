export type { VideoToolsWorld } from './video-tools-world'
