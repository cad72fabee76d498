/*
 * Answers calls about image generation by handing them to the service's runs, run requests,
 * spending and keys, or to functions that read and write the conversation's folder. Handlers that
 * need that folder get it from the conversation's key before they touch any file. The handlers
 * keep no state of their own and catch no errors, so a refusal thrown further down rejects the
 * call, and a success value means that the awaited steps went through.
 */
import { finite, type ImageMethods, SIGN_IN_FIRST, text, texts } from '@pelmoria/contract'
import { cut, type Handlers } from '../../core'
import type { RoomServer } from '../../rooms'
import { listGraphs, writeGraph } from '../graph-files/graph-files'
import { imageDir } from '../graph-files/image-folder'
import type { ImageService } from './image-service'
import { modelView } from './model-views'
import { readResult, readResultChunk } from './read-results'
import { imagesToDoc } from './result-documents'
import { listResults } from './results'
import { roomNote } from './room-note'
import type { RunWish } from './run-plans'
import { exceededCaps } from './spend-caps'

/**
 * Title of a shared note when the caller gives none or only blanks.
 */
const SHARE_TITLE = 'ImagePelmoria'
const SHARE_TITLE_MAX = 200

interface ImageMethodDeps {
  service: ImageService
  /** The conversation's folder. Throws when there is no such conversation. */
  cwdOf(sessionKey: string): string
  /**
   * Without it, `image.share` refuses with the same error as when nobody is signed in.
   */
  roomServer?: Pick<RoomServer, 'me' | 'shareDocument'>
}

/** The engine methods of generation. Parameters are unchecked: they come from any page or phone. */
export const imageMethods = ({ service, cwdOf, roomServer }: ImageMethodDeps): Handlers<ImageMethods> => {
  const { deps, folders, requests, runs } = service
  const { clock, emit, keys, log, pixels, spend } = deps
  // Also starts watching the folder for this conversation. Listing, saving and running use it; the
  // other handlers only need the path and call `cwdOf` directly.
  const watchFolderOf = (sessionKey: string): string => {
    const cwd = cwdOf(sessionKey)
    folders.watch(sessionKey, cwd)
    return cwd
  }
  // Picks the three known fields, so other fields that a caller sends along never reach the plan.
  // `name` stays unchecked here.
  const wishOf = (
    cwd: string,
    { name, force, on }: { name: unknown; force?: unknown; on?: unknown },
  ): RunWish => ({
    cwd,
    name,
    force: texts(force),
    on: text(on),
  })

  return {
    'image.list': async ({ sessionKey, light }) => {
      const cwd = watchFolderOf(sessionKey)
      // Taken once, so that `runs` and `results` in the answer rest on the same records.
      const listed = runs.list(cwd)
      const { dailyCapUsd, conversationCapUsd } = spend.settings()
      return {
        dir: imageDir(cwd),
        graphs: await listGraphs(cwd),
        runs: listed,
        results: listResults(cwd, listed, light === true),
        spend: {
          todayUsd: spend.today(),
          conversationUsd: spend.conversation(sessionKey),
          dailyCapUsd,
          conversationCapUsd,
        },
      }
    },
    'image.read': ({ sessionKey, file }) => readResult(cwdOf(sessionKey), file, pixels),
    'image.readChunk': ({ sessionKey, file, offset }) => readResultChunk(cwdOf(sessionKey), file, offset),
    'image.saveGraph': ({ sessionKey, name, graph, base }) => {
      const cwd = watchFolderOf(sessionKey)
      const saved = writeGraph(cwd, name, graph, { base: finite(base) })
      // On a conflict nothing is announced, and the caller gets the conflict as the answer.
      if (!('conflict' in saved)) folders.changed(sessionKey, cwd)
      return saved
    },
    'image.estimate': async ({ sessionKey, ...wish }) => {
      // Only plans: nothing is started or reserved here, and the folder is not watched.
      const plan = await runs.plan(wishOf(cwdOf(sessionKey), wish))
      const { usd, paidNodes, missingKeys, creditUsd, steps } = plan
      // Only the first exceeded cap is reported, even if the steps exceed several.
      const [passed] = exceededCaps(spend, steps, sessionKey)
      return {
        usd,
        paidNodes,
        missingKeys,
        ...(creditUsd && { creditUsd }),
        ...(passed && { overCap: passed.cap }),
      }
    },
    'image.run': ({ sessionKey, version, usd, ...wish }) =>
      requests.request(sessionKey, wishOf(watchFolderOf(sessionKey), wish), {
        version: finite(version),
        usd: finite(usd),
      }),
    'image.cancel': ({ sessionKey, runId }) => ({ ok: runs.cancel(cwdOf(sessionKey), runId) }),
    'image.pcs': async () => ({ pcs: await service.pcs() }),
    'image.settings': () => spend.settings(),
    'image.setSettings': (change) => {
      const settings = spend.setSettings(change)
      log('image.settings', null, settings)
      return settings
    },
    'image.toDoc': ({ sessionKey, files, doc, title }) => {
      const chosen = texts(files)
      const name = imagesToDoc(cwdOf(sessionKey), chosen, {
        doc: text(doc),
        title: text(title),
        now: clock.now(),
      })
      // Comes after the append, which throws on a bad name or a missing file. So the event is sent
      // only for a document that has changed.
      emit({ type: 'doc.changed', sessionKey })
      log('image.doc', null, { doc: name, files: chosen.length })
      return { doc: name }
    },
    'image.share': async ({ sessionKey, roomId, files, title }) => {
      if (!roomServer?.me()) throw new Error(SIGN_IN_FIRST)
      const cwd = cwdOf(sessionKey)
      const chosen = texts(files)
      // Trimming comes before the fallback, so a title of blanks also becomes the default. The
      // note's text and the shared document get the same title.
      const named = cut(text(title)?.trim() || SHARE_TITLE, SHARE_TITLE_MAX)
      // The note is built before anything is sent, so a failure here shares nothing.
      const body = await roomNote(cwd, { files: chosen, title: named }, pixels)
      const { id: documentId } = await roomServer.shareDocument({
        roomId,
        title: named,
        body,
        speakers: [],
        kind: 'note',
      })
      log('image.shared', sessionKey, { roomId, documentId, files: chosen.length })
      return { documentId }
    },
    'image.models': async () => {
      // `hasKey` reads the stored keys synchronously, so the keychain has to be open before the
      // models are mapped.
      await keys.ready()
      return { models: runs.models.map((model) => modelView(model, keys)), ...keys.view() }
    },
    'image.setKey': async ({ provider, key }) => {
      // Rejects for an unknown provider, a malformed key or a PC without a key store, so `ok`
      // means that the key was handed to the store.
      await keys.setKey(provider, key)
      return { ok: true }
    },
    'image.clearKey': ({ provider }) => {
      keys.clearKey(provider)
      return { ok: true }
    },
    'image.setKeySource': ({ provider, source }) => {
      keys.setKeySource(provider, source)
      return { ok: true }
    },
    'image.credits': () => keys.balance(),
  }
}
