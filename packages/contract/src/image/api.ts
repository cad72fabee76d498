import type { MediaChunk } from './chat-media'
import type { FlowGraph, GraphEntry } from './flow-graph'
import type { FlowRun, ResultEntry } from './flow-run'
import type { ImageProvider, KeySource, ModelList, VideoProvider } from './image-models'
import type { CreditBalance, ImageSettings, SpendCap, SpendView } from './image-spend'
import type { LocalImageStatus } from './local-image'
import type { BlenderStatus, FfmpegStatus } from './video-tools'

interface Ok {
  ok: true
}

interface GraphRunParams {
  sessionKey: string
  name: string
  /** Ids of nodes to run again although their results are cached. */
  force?: string[]
  /** The id of another PC that should run the nodes it can. */
  on?: string
}

/** The version and price that the person saw when they started the run. Older pages do not send them. */
interface SeenRun {
  /** The version of the graph's file. */
  version?: number
  usd?: number
}

export interface ImageMethods {
  /** Also starts watching the conversation's image folder. With `light` the results have no previews. */
  'image.list': (p: { sessionKey: string; light?: boolean }) => {
    dir: string
    graphs: GraphEntry[]
    runs: FlowRun[]
    results: ResultEntry[]
    spend?: SpendView
  }
  /** A whole picture, scaled down when it is large. */
  'image.read': (p: { sessionKey: string; file: string }) => { mediaType: string; data: string }
  'image.readChunk': (p: { sessionKey: string; file: string; offset?: number }) => MediaChunk
  /**
   * `base` is the `updatedAt` of the edited version. Without it, the graph must not exist yet. On a conflict nothing is
   * written, and the stored graph is returned.
   */
  'image.saveGraph': (p: { sessionKey: string; name: string; graph: FlowGraph; base?: number }) => {
    graph: GraphEntry
    conflict?: true
  }
  'image.estimate': (p: GraphRunParams) => {
    usd: number
    paidNodes: string[]
    missingKeys: string[]
    creditUsd?: number
    overCap?: SpendCap
  }
  /**
   * With `approvalId` the run begins once the person has approved it. Fails when the graph has changed since the person
   * saw it, or costs more than they saw.
   */
  'image.run': (p: GraphRunParams & SeenRun) => { runId: string; approvalId?: string }
  'image.cancel': (p: { sessionKey: string; runId: string }) => { ok: boolean }
  /** The person's other PCs. */
  'image.pcs': (p: object) => { pcs: { id: string; name: string; online: boolean }[] }
  'image.settings': (p: object) => ImageSettings
  'image.setSettings': (
    p: Partial<Omit<ImageSettings, 'remote'>> & { remote?: Partial<ImageSettings['remote']> },
  ) => ImageSettings
  /** Appends result pictures to a document; returns the document's file name. */
  'image.toDoc': (p: { sessionKey: string; files: string[]; doc?: string; title?: string }) => { doc: string }
  'image.share': (p: { sessionKey: string; roomId: string; files: string[]; title?: string }) => {
    documentId: string
  }
  'image.models': (p: object) => ModelList
  'image.setKey': (p: { provider: ImageProvider | VideoProvider; key: string }) => Ok
  'image.clearKey': (p: { provider: ImageProvider | VideoProvider }) => Ok
  'image.setKeySource': (p: { provider: ImageProvider; source: KeySource }) => Ok
  'image.credits': (p: object) => CreditBalance
}

export interface LocalImageMethods {
  /** `refresh` detects this PC's hardware again. */
  'image.local.status': (p: { refresh?: boolean }) => LocalImageStatus
  'image.local.install': (p: object) => Ok
  'image.local.uninstall': (p: object) => Ok
  /** With `model` only that download is cancelled; otherwise the install and all downloads. */
  'image.local.cancel': (p: { model?: string }) => Ok
  'image.local.download': (p: { model: string }) => Ok
  'image.local.removeModel': (p: { model: string }) => Ok
  'image.local.setToken': (p: { token: string }) => Ok
  'image.local.clearToken': (p: object) => Ok
}

export interface ChatMediaMethods {
  /** Reads a picture or video that a message of the conversation links to. */
  'media.readChunk': (p: { sessionKey: string; path: string; offset?: number }) => MediaChunk
}

export interface VideoToolMethods {
  'video.ffmpeg.status': (p: object) => FfmpegStatus
  'video.ffmpeg.install': (p: object) => Ok
  'video.ffmpeg.remove': (p: object) => Ok
  'video.blender.status': (p: object) => BlenderStatus
}

export interface ImageEvents {
  /** The graphs, runs or results of the conversation have changed. */
  'image.changed': { sessionKey: string }
  'image.run': { sessionKey: string; run: FlowRun }
  'image.local': { status: LocalImageStatus }
  'video.ffmpeg': { status: FfmpegStatus }
}
