import { existsSync } from 'node:fs'
import type { SlidesMethods } from '@pelmoria/contract'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import { type Core, type Handlers, SerialQueue } from '../core'
import { designBrief, designDir } from '../design'
import { FolderBoards, type WatchFolder } from '../folder-boards'
import type { Conversation, SessionManager } from '../sessions'
import { isOwn } from '../tool-servers'
import { slidesDir } from './deck-paths'
import type { SlidesDeps } from './methods'
import { REMOTE_EDITING } from './remote-editing'

interface SlidesAreaDeps extends Pick<SlidesDeps, 'attachments'> {
  sessions: Pick<SessionManager, 'existing'>
  apps: Pick<AppStore, 'installed'>
  watchDesignSystem(sessionKey: string, cwd: string): void
  slidesWatch?: WatchFolder
}

type SlidesHandlers = Handlers<SlidesMethods>

/** Slide decks: folders of HTML pages that the agent writes and the person edits. */
export const slidesArea = (
  { emit, clock, log }: Core,
  { sessions, apps, attachments, watchDesignSystem, slidesWatch }: SlidesAreaDeps,
) => {
  const boards = new FolderBoards({
    emit,
    clock,
    dirOf: slidesDir,
    event: 'slides.changed',
    recursive: true,
    watch: slidesWatch,
  })
  const deps: SlidesDeps = {
    log,
    attachments,
    cwdOf: (key) => sessions.existing(key).cwd,
    watch: (key, cwd, { tokens }) => {
      boards.watch(key, cwd)
      if (tokens) watchDesignSystem(key, cwd)
    },
  }

  let handlers: SlidesHandlers | undefined
  let used = false
  const calls = new SerialQueue()
  /** Loads the methods on first use. Calls run one after the other, so that a read never misses an earlier change. */
  const inTurn = <Name extends keyof SlidesMethods>(name: Name) =>
    ((params: never) => {
      used = true
      return calls.run('slides', async () => {
        handlers ??= (await import('./methods')).slidesMethods(deps)
        return handlers[name](params)
      })
    }) as SlidesHandlers[Name]

  const decks = inTurn('slides.decks')

  const methods: SlidesHandlers = {
    // Every chat asks for this when it opens, and most projects have no decks. Do not load the methods for those.
    'slides.decks': (params) => {
      const cwd = deps.cwdOf(params.sessionKey)
      const dir = slidesDir(cwd)
      if (used || existsSync(dir) || existsSync(designDir(cwd))) return decks(params)
      deps.watch(params.sessionKey, cwd, { tokens: false })
      return { dir, decks: [], canvas: [], remote: REMOTE_EDITING }
    },
    'slides.outline': inTurn('slides.outline'),
    'slides.frames': inTurn('slides.frames'),
    'slides.asset': inTurn('slides.asset'),
    'slides.read': inTurn('slides.read'),
    'slides.edit': inTurn('slides.edit'),
    'slides.batch': inTurn('slides.batch'),
    'slides.undo': inTurn('slides.undo'),
    'slides.redo': inTurn('slides.redo'),
    'slides.slide': inTurn('slides.slide'),
    'slides.reorder': inTurn('slides.reorder'),
    'slides.assets': inTurn('slides.assets'),
    'slides.addAsset': inTurn('slides.addAsset'),
    'slides.addUpload': inTurn('slides.addUpload'),
    'slides.layouts': inTurn('slides.layouts'),
    'slides.create': inTurn('slides.create'),
    'slides.rename': inTurn('slides.rename'),
    'slides.copy': inTurn('slides.copy'),
    'slides.remove': inTurn('slides.remove'),
    'slides.restoreDeck': inTurn('slides.restoreDeck'),
    'slides.import': inTurn('slides.import'),
  }

  /**
   * Starts to watch the slides folder with the first message, since the agent may write a deck before any page has
   * requested one. A "/design" message asks for no deck.
   */
  const forAi = (text: string, { key, kind, cwd }: Conversation): string => {
    if (isOwn(kind) && apps.installed('slides') && designBrief(text) === null) boards.watch(key, cwd)
    return text
  }

  return {
    methods: [methods],
    sessionHooks: { forAi, forgetConversation: (key) => boards.forget(key) },
    // Wait for the running calls, which may still start a watch.
    stop: () => calls.run('slides', () => boards.stop()),
  } satisfies Area
}
