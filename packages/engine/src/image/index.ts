export { fromHdr, hasSdColors } from './ffmpeg/bt709-colors'
export { isWhole, tailOf } from './ffmpeg/make'
export { SQUARE_PIXELS } from './ffmpeg/media-args'
export { type MediaProbe, readProbe } from './ffmpeg/probe'
export { FFMPEG_COPY } from './ffmpeg/texts'
export type { FfmpegRunner } from './flow/media-runners'
export { mayHaveEmoji } from './fonts/text-font'
export type { TextParams } from './fonts/text-params'
export { FONT_COPY } from './fonts/texts'
export type { ImageWorld } from './image-world'
export { LOCAL_MODELS } from './local/catalog'
export type { LocalImageWorld } from './local-image-world'
export { kindOf, type MediaType, sniffMedia } from './media/media-types'
export { isTurned } from './media/orientation'
export { readPiece } from './media/read-piece'
export type {
  PcJobPeer,
  PcJobRow,
  PcJobServer,
  PcJobSide,
  PcJobState,
  PcJobStatus,
} from './other-pcs/pc-job-server'
export type { Pixels } from './pixels/pixels'
export type { ImageService } from './service/image-service'
export type { FindNodeFile } from './service/node-files'
export type { VideoToolsWorld } from './video-tools-world'
