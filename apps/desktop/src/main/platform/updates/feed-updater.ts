import { createHash } from 'node:crypto'
import { constants, createWriteStream } from 'node:fs'
import { access, mkdtemp, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { parseJson } from '@pelmoria/contract'
import { isBlockPage, LINE_BLOCKED, runStoppable } from '@pelmoria/engine/basics'
import { compareVersions } from '../../versions'
import { type UpdateFile, verifyManifest } from './manifest'
import type { Updater, UpdaterEvents } from './updater'

export interface FeedOptions {
  /** The running version. */
  version: string
  arch: 'x64' | 'arm64'
  /** The address of the signed manifest. */
  url: string
  publicKey: string
  log(message: string): void
  fetch?: typeof fetch
  /** The environment of the programs that the updater runs. */
  env?: NodeJS.ProcessEnv
}

/** An update that was downloaded, verified and unpacked. */
interface PreparedUpdate {
  version: string
  path: string
}

/** Finds updates in a signed manifest and downloads them. Subclasses unpack and install them. */
export abstract class FeedUpdater<Options extends FeedOptions> implements Updater {
  autoDownload = true
  autoInstallOnAppQuit = true
  private preparedUpdate: PreparedUpdate | undefined
  private checking: Promise<void> | undefined
  private readonly stopped = new AbortController()
  private readonly listeners: [event: keyof UpdaterEvents, run: (detail: never) => void][] = []

  constructor(protected readonly options: Options) {}

  abstract quitAndInstall(silent?: boolean, relaunch?: boolean): void
  abstract installOnQuit(): void
  /** Throws if the application is in a folder where it cannot be replaced. */
  protected abstract checkPlace(): Promise<void>
  /** Downloads and unpacks the update. Resolves with its folder. */
  protected abstract prepare(version: string, file: UpdateFile): Promise<string>

  on<E extends keyof UpdaterEvents>(event: E, callback: (detail: UpdaterEvents[E]) => void): this {
    this.listeners.push([event, callback])
    return this
  }

  async checkForUpdates(): Promise<void> {
    if (this.checking || this.stopped.signal.aborted) return
    if (this.preparedUpdate) return this.emit('update-downloaded', { version: this.preparedUpdate.version })
    this.checking = this.check().catch((error: Error) => {
      if (!this.stopped.signal.aborted) this.emit('error', error)
    })
    await this.checking
    this.checking = undefined
  }

  async stop(): Promise<void> {
    this.stopped.abort()
    await this.checking
  }

  /** Returns the prepared update and clears it. */
  protected takePrepared(): PreparedUpdate | undefined {
    const { preparedUpdate } = this
    this.preparedUpdate = undefined
    return preparedUpdate
  }

  protected emit<E extends keyof UpdaterEvents>(event: E, detail: UpdaterEvents[E]): void {
    for (const [name, run] of this.listeners) if (name === event) run(detail as never)
  }

  /** Downloads to `target`. Throws unless the file has the manifest's checksum. */
  protected async download({ url, sha256, size }: UpdateFile, target: string): Promise<void> {
    const { ok, status, body } = await this.request(url)
    if (!ok || !body) throw new Error(`update download: HTTP ${status}`)
    const hash = createHash('sha256')
    let received = 0
    let reportedPercent: number | undefined
    const count = (piece: Uint8Array) => {
      hash.update(piece)
      received += piece.length
      const percent = Math.min(100, Math.floor((received * 100) / (size || 1)))
      if (percent !== reportedPercent) this.emit('download-progress', { percent })
      reportedPercent = percent
      return piece
    }
    await pipeline(async function* () {
      for await (const piece of body) yield count(piece)
    }, createWriteStream(target))
    if (hash.digest('hex') !== sha256)
      throw new Error('update download: the file does not match the manifest')
  }

  /** Runs a program and waits for its end. If it fails, logs its last output and throws `failure`. */
  protected async run([program = '', ...args]: string[], failure: string, cwd?: string): Promise<void> {
    const { env, log } = this.options
    const { signal } = this.stopped
    const { code, stderr } = await runStoppable(program, args, { cwd, env, signal, keep: 1000 })
    if (code === 0) return
    if (!signal.aborted) log(`warn: ${program}: ${stderr.trim().replaceAll('\n', ' | ')}`)
    throw new Error(failure)
  }

  private async check(): Promise<void> {
    const { version: running, arch, url, publicKey, log } = this.options
    this.emit('checking-for-update', undefined)
    const address = new URL(url)
    address.searchParams.set('t', String(Date.now()))
    const answer = await this.request(address.href, { 'cache-control': 'no-cache' })
    if (!answer.ok) throw new Error(`update manifest: HTTP ${answer.status}`)
    const manifest = verifyManifest(parseJson(await answer.text()), publicKey)
    if (!manifest) throw new Error('update manifest: signature or shape does not check out')

    const { version, files } = manifest
    const file = files[arch]
    if (!file || compareVersions(version, running) < 1) return this.emit('update-not-available', { version })
    await this.checkPlace()
    this.emit('update-available', { version })
    const path = await this.prepare(version, file)
    this.stopped.signal.throwIfAborted()
    this.preparedUpdate = { version, path }
    log(`ready ${version} at ${path}`)
    this.emit('update-downloaded', { version })
  }

  /**
   * Fetches an address. Throws if the network has answered with a page of its own, which says that it blocks the
   * address.
   */
  private async request(url: string, headers?: Record<string, string>): Promise<Response> {
    const answer = await (this.options.fetch ?? fetch)(url, { headers, signal: this.stopped.signal })
    if (!isBlockPage(answer)) return answer
    await answer.body?.cancel()
    throw new Error(LINE_BLOCKED)
  }
}

/** Throws `message` unless the current user can write to all of these folders. */
export const requireWritable = async (folders: string[], message: string): Promise<void> => {
  try {
    for (const folder of folders) {
      await access(folder, constants.W_OK)
      // On Windows `access` does not check the person's permissions, so create a folder to find out.
      if (process.platform === 'win32') await rmdir(await mkdtemp(join(folder, 'try-')))
    }
  } catch (cause) {
    throw new Error(message, { cause })
  }
}
