import type { CanvasPlaces, SectionPlaces } from './canvas-places'
import type { ChangedFile, DocFile, Saved, WorkFile, WorkKind } from './work-file'

/** `base` is the `updatedAt` that the caller last read. Omit it for a new file. */
export interface WorkFileMethods {
  'doc.list': (p: { sessionKey: string }) => {
    dir: string
    docs: DocFile[]
    /** Names of documents that are too large to be read. */
    tooBig?: string[]
  }
  'doc.save': (p: {
    sessionKey: string
    name: string
    markdown: string
    base?: number
  }) => Saved<{ doc: DocFile }>
  'work.list': (p: { sessionKey: string; kind: WorkKind }) => {
    dir: string
    files: WorkFile[]
    tooBig?: string[]
  }
  'work.save': (p: {
    sessionKey: string
    kind: WorkKind
    name: string
    text: string
    base?: number
  }) => Saved<{
    file: WorkFile
  }>
  'canvas.places': (p: { sessionKey: string }) => CanvasPlaces
  'canvas.place': (p: { sessionKey: string; sections: SectionPlaces; base?: number }) => Saved<CanvasPlaces>
  'file.read': (p: { sessionKey: string; path: string }) => ChangedFile
}

export interface WorkFileEvents {
  'doc.changed': { sessionKey: string }
  'work.changed': { sessionKey: string; kind: WorkKind }
}
