export type { ImageWorld } from './image-world'
export { LOCAL_MODELS } from './local/catalog'
export type { LocalImageWorld } from './local-image-world'
export type {
  PcJobPeer,
  PcJobRow,
  PcJobServer,
  PcJobSide,
  PcJobState,
  PcJobStatus,
} from './other-pcs/pc-job-server'
export type { ImageService } from './service/image-service'
export type { VideoToolsWorld } from './video-tools-world'
