import { randomUUID } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { type AccountView, fields, parseJson, text } from '@pelmoria/contract'
import { type Clock, type Db, readIfPresent, readJson, type Settings, writePrivateFile } from '../core'
import type { LoginIdentity } from './identity'
import { readKeychainCredentials, removeKeychainCredentials, type System, thisSystem } from './keychain'
import { CREDENTIALS_FILE } from './login-token'

interface AccountRow {
  id: string
  label: string
  email: string
  /** The login's own folder. */
  dir: string
  status: 'standby' | 'needs-check'
  limited_until: number | null
  created_at: number
}

interface AccountStoreDeps {
  db: Db
  clock: Clock
  settings: Settings
  /** Holds one folder for each login. */
  root: string
  /** Returns the owner of the login in a credentials file, or null if that cannot be confirmed. */
  identity(credentials: string): Promise<LoginIdentity | null>
  system?: System
}

const AUTO_SWITCH_KEY = 'auto_switch'
/** A file in the login's folder. It holds the id of the organisation that pays for the login. */
const ORGANIZATION_FILE = 'organization'

/** Logins of the Claude program that the person added besides their own. */
export class AccountStore {
  private readonly system: System
  private readonly statements
  private readonly removedLabels = new Map<string, string>()

  constructor(private readonly deps: AccountStoreDeps) {
    const { db, system = thisSystem } = deps
    this.system = system
    this.statements = {
      rows: db.prepare<[], AccountRow>('SELECT * FROM accounts ORDER BY label'),
      row: db.prepare<[string], AccountRow>('SELECT * FROM accounts WHERE id = ?'),
      insert: db.prepare<[Omit<AccountRow, 'status' | 'limited_until'>]>(
        'INSERT INTO accounts (id, label, email, dir, created_at) VALUES (@id, @label, @email, @dir, @created_at)',
      ),
      renewed: db.prepare<[string]>(
        `UPDATE accounts SET status = 'standby', limited_until = NULL WHERE id = ?`,
      ),
      remove: db.prepare<[string]>('DELETE FROM accounts WHERE id = ?'),
      setLimit: db.prepare<[number | null, string]>('UPDATE accounts SET limited_until = ? WHERE id = ?'),
      needsCheck: db.prepare<[string]>(`UPDATE accounts SET status = 'needs-check' WHERE id = ?`),
    }
  }

  /** All logins, sorted by label. */
  rows(): AccountRow[] {
    return this.statements.rows.all().map(this.withCurrentFolder)
  }

  row(id: string): AccountRow | null {
    const row = this.statements.row.get(id)
    return row ? this.withCurrentFolder(row) : null
  }

  list(active: ReadonlySet<string> = new Set()): AccountView[] {
    return this.rows().map((row) => viewOf(row, active, this.deps.clock.now()))
  }

  view(id: string, active: ReadonlySet<string> = new Set()): AccountView | null {
    const row = this.row(id)
    return row && viewOf(row, active, this.deps.clock.now())
  }

  /** Also works for a removed login, since conversations may still mention it. */
  label(id: string): string {
    return this.row(id)?.label ?? this.removedLabels.get(id) ?? id
  }

  /** The folder of a login; fails when there is no such login. */
  dirOf(id: string): string {
    const row = this.row(id)
    if (!row) throw new Error(`unknown account ${id}`)
    return row.dir
  }

  /**
   * Stores the login of a folder. If the same login is stored already, its credentials are replaced and its limit is
   * cleared.
   */
  async add(folder: string): Promise<AccountView> {
    const credentials = join(folder, CREDENTIALS_FILE)
    const identity = await this.deps.identity(credentials)
    if (!identity) throw new Error('could not confirm who this login belongs to')
    const organization = text(identity.oauthAccount.organizationUuid)
    const known = await this.knownLogin(identity.email, organization)
    const { id, dir } = known ?? this.newIdAndDir()
    mkdirSync(dir, { recursive: true, mode: 0o700 })
    if (organization) writePrivateFile(join(dir, ORGANIZATION_FILE), organization)
    const file = join(dir, CREDENTIALS_FILE)
    // The file also holds sign-ins to tool servers. They stay when the login is renewed.
    const older =
      known && (parseJson((await readKeychainCredentials(dir, this.system)) ?? '') ?? readJson(file))
    writePrivateFile(file, JSON.stringify({ ...fields(older), ...fields(readJson(credentials)) }))
    rmSync(credentials)
    if (known) this.statements.renewed.run(id)
    else this.insert(id, dir, identity.email)
    // The program would prefer an old keychain item of this folder to the new file.
    await removeKeychainCredentials(dir, this.system)
    return this.view(id) as AccountView
  }

  async remove(id: string): Promise<void> {
    const row = this.row(id)
    if (!row) return
    // Delete the folder first: if that fails, the row remains and the person can try again.
    rmSync(row.dir, { recursive: true, force: true, maxRetries: 3 })
    this.statements.remove.run(id)
    this.removedLabels.set(id, row.label)
    await removeKeychainCredentials(row.dir, this.system)
  }

  markLimited(id: string, until: number): void {
    this.statements.setLimit.run(until, id)
  }

  clearLimited(id: string): void {
    this.statements.setLimit.run(null, id)
  }

  markNeedsCheck(id: string): void {
    this.statements.needsCheck.run(id)
  }

  isAvailable(id: string): boolean {
    const row = this.row(id)
    return row !== null && this.isFree(row)
  }

  nextAvailable(skip: readonly string[] = []): string | null {
    return this.rows().find((row) => !skip.includes(row.id) && this.isFree(row))?.id ?? null
  }

  /** The login whose limit ends first, even if it has ended by now. */
  earliestReset(): { id: string; at: number } | null {
    const limited = this.rows().flatMap(({ id, status, limited_until: at }) =>
      status === 'needs-check' || at === null ? [] : { id, at },
    )
    return limited.sort((a, b) => a.at - b.at)[0] ?? null
  }

  /** Whether conversations change their login by themselves when it reaches a limit. */
  get auto(): boolean {
    return (this.deps.settings.get(AUTO_SWITCH_KEY) ?? '1') === '1'
  }

  setAuto(auto: boolean): void {
    this.deps.settings.set(AUTO_SWITCH_KEY, auto ? '1' : '0')
  }

  /** Compares the organisation too: one address can have a personal and a company subscription. */
  private async knownLogin(address: string, organization?: string): Promise<AccountRow | undefined> {
    for (const row of this.rows()) {
      if (row.email.toLowerCase() !== address.toLowerCase()) continue
      if (!organization || ((await this.organizationOf(row.dir)) ?? organization) === organization) return row
    }
    return undefined
  }

  /**
   * Reads the stored id, or asks the vendor, who answers only while the token is valid. Older versions did not store
   * the id.
   */
  private async organizationOf(dir: string): Promise<string | undefined> {
    const file = join(dir, ORGANIZATION_FILE)
    const stored = readIfPresent(file)?.toString()
    if (stored) return stored
    const identity = await this.deps.identity(join(dir, CREDENTIALS_FILE))
    const organization = text(identity?.oauthAccount.organizationUuid)
    if (organization) writePrivateFile(file, organization)
    return organization
  }

  private isFree({ status, limited_until }: AccountRow): boolean {
    return status !== 'needs-check' && (limited_until === null || limited_until <= this.deps.clock.now())
  }

  private newIdAndDir(): { id: string; dir: string } {
    const id = randomUUID()
    return { id, dir: this.folderOf(id) }
  }

  private folderOf(id: string): string {
    return join(this.deps.root, id)
  }

  /** Derives the folder from the id: the stored path is wrong once the data folder has moved, as to a new PC. */
  private readonly withCurrentFolder = (row: AccountRow): AccountRow => ({
    ...row,
    dir: this.folderOf(row.id),
  })

  private insert(id: string, dir: string, email: string): void {
    const label = freeLabel(this.rows().map((row) => row.label))
    this.statements.insert.run({ id, label, email, dir, created_at: this.deps.clock.now() })
  }
}

/** "A" to "Z", then "A1", "A2" and so on. */
const freeLabel = (taken: string[]): string => {
  for (let place = 0; ; place++) {
    const label = place < 26 ? String.fromCharCode(65 + place) : `A${place - 25}`
    if (!taken.includes(label)) return label
  }
}

const viewOf = (row: AccountRow, active: ReadonlySet<string>, now: number): AccountView => {
  const { id, label, email, status } = row
  const limitedUntil = row.limited_until !== null && row.limited_until > now ? row.limited_until : null
  const working = active.has(id) ? 'active' : 'standby'
  return {
    id,
    label,
    emailMasked: maskEmail(email),
    status: status === 'needs-check' ? status : limitedUntil !== null ? 'limited' : working,
    limitedUntil,
    usagePct: null,
  }
}

const maskEmail = (email: string): string => {
  const [, local = '', domain = ''] = /^(.*)@(.*)$/.exec(email) ?? []
  return `${local.slice(0, 2)}***@${domain}`
}
