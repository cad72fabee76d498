import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import {
  type Fields,
  fields,
  finite,
  GOOGLE_LABEL_MAX,
  type GoogleAccountView,
  parseJson,
  text,
} from '@pelmoria/contract'
import { cut, errorText, readJson, writePrivateFile } from '../../core'
import type { Sealer } from '../../vault'
import type { GoogleApiHandle } from '../google-api'
import { GOOGLE_COPY } from '../texts'
import { type OAuthClient, parseClientJson } from './oauth-client'
import { type SignInDeps, signIn } from './sign-in'
import { type GoogleTokens, REAUTH, refreshTokens } from './tokens'

/** The account's tokens are unreadable, or Google no longer accepts them. The person must sign in again. */
export class SignedOut extends Error {}

interface GoogleAccount extends GoogleAccountView {
  createdAt: number
}

interface GoogleStoreDeps extends Pick<SignInDeps, 'fetch' | 'openUrl' | 'now'> {
  changed(): void
  builtIn: OAuthClient | null
  /** Encrypts tokens with a key of the system's keychain. Without it no account can be linked. */
  sealer?: Sealer
  loginTimeoutMs?: number
}

const equalsIgnoringCase = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

const writeJson = (file: string, value: object) => writePrivateFile(file, JSON.stringify(value, null, 2))

/** The OAuth client and the linked accounts with their sealed tokens. Every call reads them from the disk. */
export class GoogleStore {
  private readonly clientFile: string
  private readonly accountsDir: string
  private readonly refreshing = new Map<string, Promise<GoogleTokens>>()
  private readonly stopping = new AbortController()
  /**
   * Ids of removed accounts by address. An account that is added again gets its old id, which drafts and settings refer
   * to.
   */
  private readonly removedIds = new Map<string, string>()

  constructor(
    dir: string,
    private readonly deps: GoogleStoreDeps,
  ) {
    this.clientFile = path.join(dir, 'client.json')
    this.accountsDir = path.join(dir, 'accounts')
    mkdirSync(this.accountsDir, { recursive: true })
  }

  /** The client in use. The keychain is read only when the person has entered a client of their own. */
  async client(): Promise<OAuthClient | null> {
    if (!existsSync(this.clientFile)) return this.deps.builtIn
    await this.deps.sealer?.ready?.()
    const { clientId, clientSecret } = this.readSealed(this.clientFile) ?? {}
    const readable = typeof clientId === 'string' && typeof clientSecret === 'string'
    return readable ? { clientId, clientSecret } : this.deps.builtIn
  }

  async setClient(json: string): Promise<void> {
    const client = parseClientJson(json)
    await this.requireKeychain()
    this.writeSealed(this.clientFile, client)
    this.deps.changed()
  }

  clearClient(): void {
    rmSync(this.clientFile, { force: true })
    this.deps.changed()
  }

  hasBuiltIn = (): boolean => this.deps.builtIn !== null

  usesBuiltIn = (): boolean => this.hasBuiltIn() && !existsSync(this.clientFile)

  /** The stored accounts, oldest first. */
  files(): GoogleAccount[] {
    const ids = existsSync(this.accountsDir) ? readdirSync(this.accountsDir) : []
    return ids.flatMap((id) => this.readAccount(id) ?? []).sort((a, b) => a.createdAt - b.createdAt)
  }

  list = (): GoogleAccountView[] => this.files().map(({ id, label, email }) => ({ id, label, email }))

  find = (name: string): GoogleAccountView | null =>
    this.list().find(
      ({ label, email }) => equalsIgnoringCase(label, name.trim()) || equalsIgnoringCase(email, name.trim()),
    ) ?? null

  /** Runs the sign-in in the person's browser. */
  async add(givenLabel: string): Promise<GoogleAccountView> {
    const client = await this.needClient()
    const label = cut(givenLabel.trim(), GOOGLE_LABEL_MAX).trim()
    if (!label) throw new Error(GOOGLE_COPY.labelEmpty)
    this.refuseTakenLabel(label)
    await this.requireKeychain()

    const { deps, stopping } = this
    const { tokens, email } = await signIn(client, {
      ...deps,
      timeoutMs: deps.loginTimeoutMs,
      signal: stopping.signal,
    })
    if (this.list().some((other) => equalsIgnoringCase(other.email, email)))
      throw new Error(GOOGLE_COPY.emailTaken(email))
    this.refuseTakenLabel(label) // Checked again: another sign-in may have taken the label meanwhile.

    const account = { id: this.removedIds.get(email.toLowerCase()) ?? randomUUID(), label, email }
    mkdirSync(this.accountDir(account.id), { recursive: true })
    this.writeSealed(this.tokenFile(account.id), tokens)
    writeJson(this.accountFile(account.id), { ...account, createdAt: deps.now() })
    deps.changed()
    return account
  }

  /** Removes the account from this PC only. Google is not informed. */
  remove(id: string): void {
    if (!/^[0-9a-f-]{36}$/.test(id)) return
    const account = this.readAccount(id)
    if (account) this.removedIds.set(account.email.toLowerCase(), id)
    rmSync(this.accountDir(id), { recursive: true, force: true })
    this.deps.changed()
  }

  /** Returns a valid token. `refused` is one that Google has just refused, so it is replaced before its expiry. */
  accessToken = async (id: string, refused?: string): Promise<string> => {
    await this.deps.sealer?.ready?.()
    const account = this.list().find((one) => one.id === id)
    if (!account) throw new Error(GOOGLE_COPY.unknown(id))
    const tokens = this.readTokens(account)
    if (tokens.expiresAt > this.deps.now() && tokens.accessToken !== refused) return tokens.accessToken

    const refresh =
      this.refreshing.get(id) ?? this.refresh(account, tokens).finally(() => this.refreshing.delete(id))
    this.refreshing.set(id, refresh)
    return (await refresh).accessToken
  }

  /** The handle that every call of Gmail and Drive needs. */
  api = (id: string): GoogleApiHandle => ({
    token: (refused) => this.accessToken(id, refused),
    fetch: this.deps.fetch,
  })

  /** Ends the sign-ins that still wait for the browser. */
  stop(): void {
    this.stopping.abort()
  }

  private accountDir = (id: string) => path.join(this.accountsDir, id)
  private accountFile = (id: string) => path.join(this.accountDir(id), 'account.json')
  private tokenFile = (id: string) => path.join(this.accountDir(id), 'token.json')

  private readAccount(id: string): GoogleAccount | undefined {
    const { label, email, createdAt } = fields(readJson(this.accountFile(id)))
    if (typeof label !== 'string' || typeof email !== 'string' || !existsSync(this.tokenFile(id))) return
    return { id, label, email, createdAt: finite(createdAt) ?? 0 }
  }

  private readTokens({ id, label }: GoogleAccountView): GoogleTokens {
    const stored = this.readSealed(this.tokenFile(id))
    if (!stored)
      throw this.deps.sealer?.available()
        ? new SignedOut(GOOGLE_COPY.reauth(label))
        : new Error(GOOGLE_COPY.noKeychain)
    const refreshToken = text(stored.refreshToken)
    if (!refreshToken) throw new Error(GOOGLE_COPY.unknown(id))
    return {
      accessToken: text(stored.accessToken) ?? '',
      refreshToken,
      expiresAt: finite(stored.expiresAt) ?? 0,
      scope: text(stored.scope) ?? '',
    }
  }

  private async refresh({ id, label }: GoogleAccountView, old: GoogleTokens): Promise<GoogleTokens> {
    const client = await this.needClient()
    await this.requireKeychain()
    const tokens = await refreshTokens(client, old, this.deps.fetch, this.deps.now()).catch((error) => {
      throw errorText(error) === REAUTH ? new SignedOut(GOOGLE_COPY.reauth(label)) : error
    })
    if (!this.readAccount(id)) throw new Error(GOOGLE_COPY.unknown(label)) // removed meanwhile
    this.writeSealed(this.tokenFile(id), tokens)
    return tokens
  }

  private refuseTakenLabel(label: string): void {
    if (this.list().some((other) => equalsIgnoringCase(other.label, label)))
      throw new Error(GOOGLE_COPY.labelTaken(label))
  }

  private async needClient(): Promise<OAuthClient> {
    const client = await this.client()
    if (!client) throw new Error(GOOGLE_COPY.noClient)
    return client
  }

  private async requireKeychain(): Promise<void> {
    await this.deps.sealer?.ready?.()
    this.sealer() // throws without a keychain
  }

  private sealer(): Sealer {
    const { sealer } = this.deps
    if (!sealer?.available()) throw new Error(GOOGLE_COPY.noKeychain)
    return sealer
  }

  /** Reads an encrypted file, or a plain one of an older version. Null if it cannot be decrypted. */
  private readSealed(file: string): Fields | null {
    const stored = fields(readJson(file))
    if (!('sealed' in stored)) return stored
    try {
      return fields(parseJson(this.sealer().open(Buffer.from(String(stored.sealed), 'base64'))))
    } catch {
      return null
    }
  }

  private writeSealed(file: string, value: object): void {
    writeJson(file, { sealed: this.sealer().seal(JSON.stringify(value)).toString('base64') })
  }
}
