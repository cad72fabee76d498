/*
 * Lists the mods of a folder, stores the decisions about them and hands data to those that are on.
 * Decisions and the all-off switch live in the settings, while the mods themselves are read from
 * disk for each request. Listing also registers the conversation with the folder watchers, and
 * asking for data does so for a mod's project file. Later changes then reach it as 'mods.changed'
 * events, until `forget` drops that conversation or `stop` ends the watching.
 */
import path from 'node:path'
import type { MethodParams, ModData, ModGroup, ModInfo, ModSettings, ModSource } from '@pelmoria/contract'
import type { Core } from '../core'
import { readTokens } from '../design'
import { FolderBoards } from '../folder-boards'
import { folderExists, type ProjectStore } from '../projects'
import type { Conversation, SessionManager } from '../sessions'
import { FileWatches } from '../work-files'
import type { ModDataSources } from './data/data-sources'
import { findMod, listMods, modsDir } from './list-mods'
import type { ModContext } from './read-mod'
import type { ReservedCommands } from './reserved-commands'
import { MODS_COPY } from './texts'
import { isAsShown, type ModTrust, readTrust, trustKey } from './trust'

const ALL_OFF_KEY = 'mods.allOff'

export interface ModServiceDeps extends Pick<Core, 'settings' | 'clock' | 'emit' | 'log'> {
  home: string
  /** The assistant's folder. */
  zunDir: string
  projects: Pick<ProjectStore, 'list' | 'find'>
  sessions: Pick<SessionManager, 'sessions'>
  reserved: ReservedCommands
  sources: ModDataSources
  /** Watches the design tokens, since the mods' views use them. */
  watchDesignSystem(sessionKey: string, cwd: string): void
}

/** The mods of this PC and their approvals. Every call reads the folders again. */
export class ModService {
  private readonly projectBoards: FolderBoards
  /**
   * Held apart from `projectBoards`, as `list` registers the same session key for two folders.
   */
  private readonly personalBoards: FolderBoards
  private readonly projectFiles: FileWatches

  constructor(private readonly deps: ModServiceDeps) {
    const { emit, clock } = deps
    const boards = { emit, clock, dirOf: modsDir, event: 'mods.changed', recursive: true } as const
    this.projectBoards = new FolderBoards(boards)
    this.personalBoards = new FolderBoards(boards)
    this.projectFiles = new FileWatches((key) => this.emitChanged([key]))
  }

  get allOff(): boolean {
    // An unset value counts as not all off.
    return this.deps.settings.get(ALL_OFF_KEY) === '1'
  }

  setAllOff(allOff: boolean): void {
    const { settings, log, sessions } = this.deps
    // The approvals stay untouched, so switching back restores the earlier states.
    settings.set(ALL_OFF_KEY, allOff ? '1' : '0')
    log('mods.allOff', null, { allOff })
    this.emitChanged(sessions.sessions.map(({ key }) => key))
  }

  /** Also starts to watch the mods folders, so that the conversation gets an event when its mods change. */
  list(conversation: Conversation): ModInfo[] {
    const { key, cwd } = conversation
    // The watches start before the read, which narrows the gap in which an edit would go
    // unnoticed.
    this.projectBoards.watch(key, cwd)
    this.personalBoards.watch(key, this.deps.home)
    this.deps.watchDesignSystem(key, cwd)
    return this.listWithDesignTokens(cwd, conversation)
  }

  /** Stores the person's decision. Synchronous, so that nothing can change between the check and the write. */
  trust(params: MethodParams<'mods.trust'>, conversation?: Conversation): ModInfo[] {
    const { settings, log, home } = this.deps
    // A conversation's folder takes precedence over the project id.
    const cwd = conversation?.cwd ?? this.folderOf(params.projectId)
    const caller = conversation ? [conversation.key] : []
    const mod = findMod(this.context(cwd, conversation), String(params.id))
    // An invalid mod cannot be decided on at all, not even to turn it off.
    if (!mod || mod.state === 'invalid') throw new Error(MODS_COPY.notFound)
    const on = params.on === true
    // Turning a mod off stays possible while the switch is set.
    if (on && this.allOff) throw new Error(MODS_COPY.allOff)
    // The caller sends back what the person saw. If the files differ by now, the event lets the
    // caller load the list again before the person decides anew. Turning off needs no such match.
    if (on && !isAsShown(mod, params)) {
      this.emitChanged(caller)
      throw new Error(MODS_COPY.changedSinceShown)
    }

    const { id, data, file, hash } = mod
    // Stores what was just read from disk, not the caller's copy. A personal mod has no `hash`, so
    // its approval covers the data kinds and the file but not the code. Turning off keeps none of
    // these.
    const trust: ModTrust = on ? { on, data, file, hash } : { on, data: [] }
    settings.set(trustKey(cwd, id), JSON.stringify(trust))
    log('mods.trust', conversation?.key ?? null, { id, on, data: trust.data })
    // A personal mod appears in the lists of other folders too, so the conversations that watch
    // the home folder are also told.
    this.emitChanged([
      ...caller,
      ...this.projectBoards.sessionsFor(modsDir(cwd)),
      ...(mod.source === 'personal' ? this.personalBoards.sessionsFor(modsDir(home)) : []),
    ])
    return this.listWithDesignTokens(cwd)
  }

  data(conversation: Conversation, id: string): Promise<ModData> {
    const { key, cwd } = conversation
    const mod = findMod(this.context(cwd, conversation), id)
    // The mod was read afresh just above, so one whose files changed after its approval gets no
    // more data. A missing mod fails with the same error.
    if (mod?.state !== 'on') throw new Error(MODS_COPY.notOn)
    // The path is relative to the conversation's folder, for a personal mod too.
    if (mod.file) this.projectFiles.watch(key, path.join(cwd, mod.file))
    return this.deps.sources.pickData(conversation, mod)
  }

  settings(): ModSettings {
    const { zunDir, projects } = this.deps
    // Takes the views out, as the settings show just the descriptions of the mods.
    const modsOf = (cwd: string, source: ModSource) =>
      listMods(this.context(cwd), source).map(({ html, css, js, ...mod }) => mod)
    const groups: ModGroup[] = [
      { kind: 'personal', projectId: null, label: MODS_COPY.personalGroup, mods: modsOf(zunDir, 'personal') },
      { kind: 'zun', projectId: null, label: MODS_COPY.assistantGroup, mods: modsOf(zunDir, 'project') },
    ]
    // A project whose folder is gone is left out, but stays in the store.
    for (const { id, name, dir } of projects.list().filter(({ dir }) => folderExists(dir))) {
      groups.push({ kind: 'project', projectId: id, label: name, mods: modsOf(dir, 'project') })
    }
    return { allOff: this.allOff, groups: groups.filter(({ mods }) => mods.length > 0) }
  }

  forget(sessionKey: string): void {
    for (const watches of [this.projectBoards, this.personalBoards, this.projectFiles])
      watches.forget(sessionKey)
  }

  stop(): void {
    for (const watches of [this.projectBoards, this.personalBoards, this.projectFiles]) watches.stop()
  }

  private listWithDesignTokens(cwd: string, conversation?: Conversation): ModInfo[] {
    // `undefined` makes `withModTokens` leave the links in the HTML as they are.
    return listMods({ ...this.context(cwd, conversation), tokens: readTokens(cwd) ?? undefined })
  }

  private context(cwd: string, conversation?: Conversation): ModContext {
    const { home, settings, reserved } = this.deps
    // Store the commands that running agents have announced. They stay reserved while no agent runs.
    reserved.storeAnnounced()
    return {
      cwd,
      home,
      allOff: this.allOff,
      trust: (id) => readTrust(settings.getJson(trustKey(cwd, id))),
      // With a conversation given, its own announced commands count as well, including those
      // without a colon, which are not stored.
      isReserved: (command) => reserved.of(cwd, conversation).has(command),
    }
  }

  private folderOf(projectId: string | null | undefined): string {
    // Null and undefined both mean the assistant's folder.
    return projectId == null ? this.deps.zunDir : this.deps.projects.find(String(projectId)).dir
  }

  private emitChanged(sessionKeys: string[]): void {
    // The caller often watches the changed folder too; the set keeps it from getting the event
    // twice.
    for (const sessionKey of new Set(sessionKeys)) this.deps.emit({ type: 'mods.changed', sessionKey })
  }
}
