import path from 'node:path'
import { texts } from '@pelmoria/contract'
import type { Core } from '../core'
import type { Conversation } from '../sessions'
import { skillsDir } from '../skills'
import { entriesOf } from './entries-of'

const CLAUDE_COMMANDS =
  `add-dir advisor agents allowed-tools approved-tools auto-mode-setup autocompact bashes batch btw
  bug claude-api clear code-review color compact config context cost debug design design-consent design-revoke
  design-sync doctor effort exit export extra-usage fast feedback fewer-permission-prompts focus goal heapdump help
  hooks ide import init insights install-github-app list-agents login logout loop mcp memory migrate-installer mobile
  model output-style permissions plugin plugins pr-comments privacy-settings quit recap release-notes reload-plugins
  reload-skills rename resume review rewind run sandbox schedule security-review simplify skill-doctor skills status
  statusline stickers tasks team-onboarding terminal-setup theme todos ultrareview update-config upgrade usage
  usage-credits verify vim workflow-authoring`.split(/\s+/)

const KNOWN_KEY = 'mods.knownCommands'
const KNOWN_MAX = 2000
const COMMAND_DEPTH = 3
/** How long the found names are cached. Running mods request their data often, and the names come from many folders. */
const SCAN_CACHE_MS = 1000

type CommandSource = Pick<Conversation, 'slashCommands'>

interface ReservedDeps extends Pick<Core, 'settings' | 'clock'> {
  home: string
  /** The loaded conversations. */
  conversations(): CommandSource[]
  /** The configuration folders of the Claude program: the person's own and one for each account. */
  configDirs(): string[]
  pluginDir(): string | null
}

/** The slash commands that the agent or a project already uses, which no mod may take. */
export class ReservedCommands {
  /** Plug-in commands that any conversation has announced. They stay reserved while no agent runs. */
  private known: Set<string> | undefined
  private readonly scans = new Map<string, { at: number; names: string[] }>()

  constructor(private readonly deps: ReservedDeps) {}

  /** Returns all reserved command names, in lower case. */
  of(cwd: string, conversation?: CommandSource): Set<string> {
    const announced = [...this.storeAnnounced(), ...(conversation?.slashCommands ?? [])]
    const names = [...announced.flatMap((name) => [name, ...name.split(':')]), ...this.scan(cwd)]
    return new Set([...CLAUDE_COMMANDS, ...names.map((name) => name.toLowerCase())])
  }

  /** Stores the plug-in commands of the loaded conversations, and returns all known ones. */
  storeAnnounced(): Set<string> {
    const { settings, conversations } = this.deps
    this.known ??= new Set(texts(settings.getJson(KNOWN_KEY)).slice(0, KNOWN_MAX))
    const { known } = this
    const before = known.size
    for (const name of conversations().flatMap(({ slashCommands }) => slashCommands)) {
      if (name.includes(':') && known.size < KNOWN_MAX) known.add(name)
    }
    if (known.size > before) settings.set(KNOWN_KEY, JSON.stringify([...known]))
    return known
  }

  private scan(cwd: string): string[] {
    const { clock, home, configDirs, pluginDir } = this.deps
    const now = clock.now()
    for (const [folder, { at }] of this.scans)
      if (Math.abs(now - at) >= SCAN_CACHE_MS) this.scans.delete(folder)
    const cached = this.scans.get(cwd)
    if (cached) return cached.names

    const bases = new Set([path.join(cwd, '.claude'), path.join(home, '.claude'), ...configDirs()])
    const plugin = pluginDir()
    const names = [
      ...[...bases].flatMap((base) => commandNames(path.join(base, 'commands'))),
      ...[...bases, ...(plugin ? [plugin] : [])].flatMap((base) => skillNames(skillsDir(base))),
    ]
    this.scans.set(cwd, { at: now, names })
    return names
  }
}

/** Includes the names of folders: a command in one is called "folder:name", and both parts are reserved. */
const commandNames = (dir: string, depth = COMMAND_DEPTH): string[] =>
  entriesOf(dir).flatMap((entry) => {
    const { name } = entry
    if (!entry.isDirectory()) return /\.md$/i.test(name) ? name.slice(0, -3) : []
    return [name, ...(depth > 0 ? commandNames(path.join(dir, name), depth - 1) : [])]
  })

const skillNames = (dir: string): string[] => entriesOf(dir).map(({ name }) => name)
