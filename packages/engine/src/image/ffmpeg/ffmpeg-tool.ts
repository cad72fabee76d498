import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, open, readdir, rm, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { Readable } from 'node:stream'
import type { FfmpegStatus } from '@pelmoria/contract'
import { isFile, programFile } from '../../agents'
import { failureText, renameWithRetrySync, withTempFolder } from '../../core'
import type { Start } from '../../process'
import type { FfmpegRunner } from '../flow/media-runners'
import type { ModelFetch } from '../flow/model-adapter'
import { programOnPath } from '../program-on-path'
import { FFMPEG_BUILDS, type FfmpegBuild } from './builds'
import { fetchPackage, type PackageTools } from './fetch-package'
import { ffmpegAt } from './ffmpeg-at'
import { readZipEntry } from './read-zip-entry'
import { FFMPEG_COPY } from './texts'

const PROBE_MS = 15_000

const isFfmpegInWheel = (name: string): boolean =>
  /^imageio_ffmpeg\/binaries\/ffmpeg-[^/]+$/.test(name) && !/\.(py|md|txt)$/i.test(name)

export interface FfmpegToolDeps {
  dataDir: string
  fetch: ModelFetch
  emit(status: FfmpegStatus): void
  log(kind: string, detail: object): void
  platform?: NodeJS.Platform
  arch?: string
  builds?: Readonly<Record<string, FfmpegBuild>>
  runAt?(path: string): FfmpegRunner
  spawn?: Start
  /** Replaces uv in tests. */
  packages?: PackageTools
  /** The PATH of this environment is searched. */
  env?: NodeJS.ProcessEnv
}

/** Finds the installed ffmpeg, and installs our own copy if the person wants it. */
export class FfmpegTool {
  readonly platform: NodeJS.Platform
  /** The build for this platform; null where there is none. */
  readonly build: FfmpegBuild | null
  readonly installedPath: string
  readonly #deps: FfmpegToolDeps
  readonly #stopped = new AbortController()
  /** Version of each program, probed once per start. */
  readonly #versions = new Map<string, Promise<string | null>>()
  #installing: Promise<void> | null = null
  #error: string | null = null

  constructor(deps: FfmpegToolDeps) {
    const { platform = process.platform, arch = process.arch, builds = FFMPEG_BUILDS } = deps
    this.#deps = deps
    this.platform = platform
    this.build = builds[`${platform}-${arch}`] ?? null
    this.installedPath = path.join(deps.dataDir, 'ffmpeg', programFile('ffmpeg', platform))
  }

  /** Finds the program that this application has installed, otherwise the one on the search path. */
  found(): { path: string; source: 'installed' | 'system' } | null {
    if (isFile(this.installedPath)) return { path: this.installedPath, source: 'installed' }
    const onPath = programOnPath('ffmpeg', this.#deps.env ?? process.env, this.platform)
    return onPath ? { path: onPath, source: 'system' } : null
  }

  /** The installed ffmpeg. Call it at each use, since it may have been installed or removed in the meantime. */
  current(): FfmpegRunner | undefined {
    const found = this.found()
    return found ? this.runAt(found.path) : undefined
  }

  runAt(program: string): FfmpegRunner {
    const { runAt, spawn } = this.#deps
    return runAt ? runAt(program) : ffmpegAt(program, spawn)
  }

  async status(): Promise<FfmpegStatus> {
    const found = this.found()
    return {
      path: found?.path ?? null,
      source: found?.source ?? null,
      version: found && (await this.#versionOf(found.path)),
      installable: this.build !== null,
      phase: this.#installing ? 'installing' : 'idle',
      error: this.#error,
      bytes: this.build?.bytes ?? null,
    }
  }

  /** The program's version; "ok" when its output names none, null when it does not run. */
  async probe(program: string): Promise<string | null> {
    const signal = AbortSignal.any([AbortSignal.timeout(PROBE_MS), this.#stopped.signal])
    const { code, stderr } = await this.runAt(program).run(['-hide_banner', '-version'], { signal })
    return code === 0 ? (/ffmpeg version (\S+)/.exec(stderr)?.[1] ?? 'ok') : null
  }

  /** Emits the current status. */
  async changed(): Promise<void> {
    this.#deps.emit(await this.status())
  }

  /** Starts an install. Throws if none can start now; the promise settles at its end. */
  install(): Promise<void> {
    if (this.#installing) throw new Error(FFMPEG_COPY.busy)
    if (!this.build) throw new Error(FFMPEG_COPY.unsupported)
    this.#error = null
    this.#installing = this.#install(this.build)
      .catch((error) => {
        this.#error = failureText(error)
        this.#deps.log('video.ffmpeg.install-failed', { error: this.#error })
        throw error
      })
      .finally(() => {
        this.#installing = null
        return this.changed()
      })
    void this.changed()
    return this.#installing
  }

  async remove(): Promise<void> {
    if (this.#installing) throw new Error(FFMPEG_COPY.busy)
    await rm(this.installedPath, { force: true })
    this.#versions.clear()
    this.#error = null
    await this.changed()
  }

  /** Aborts a running install and probes, and refuses new ones. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    await Promise.allSettled([this.#installing, ...this.#versions.values()])
  }

  #versionOf(program: string): Promise<string | null> {
    const known = this.#versions.get(program) ?? this.probe(program)
    this.#versions.set(program, known)
    return known
  }

  async #install(build: FfmpegBuild): Promise<void> {
    const archive = await this.#download(build)
    const program = readZipEntry(archive, isFfmpegInWheel)
    if (!program) throw new Error(FFMPEG_COPY.notInZip)
    const folder = path.dirname(this.installedPath)
    await mkdir(folder, { recursive: true })
    await removeTemporary(folder)
    const fresh = `${this.installedPath}.${process.pid}.tmp`
    try {
      await this.#write(fresh, program.data)
      if ((await this.probe(fresh)) === null) throw new Error(FFMPEG_COPY.probe)
      renameWithRetrySync(fresh, this.installedPath)
    } finally {
      await rm(fresh, { force: true })
    }
    this.#versions.clear()
    this.#deps.log('video.ffmpeg.installed', { bytes: (await stat(this.installedPath)).size })
  }

  /** Downloads the build and verifies its digest. */
  async #download(build: FfmpegBuild): Promise<Uint8Array> {
    if (build.url) return verified(await this.#get(build.url), build)
    return withTempFolder('pelmoria-ffmpeg-', async (folder) => {
      const file = await fetchPackage(build, folder, this.#stopped.signal, this.#deps.packages)
      return verified(createReadStream(file), build)
    })
  }

  async #get(url: string): Promise<AsyncIterable<Uint8Array>> {
    const { ok, status, body } = await this.#deps.fetch(url, { signal: this.#stopped.signal })
    if (ok && body) return body
    await body?.cancel()
    throw new Error(FFMPEG_COPY.download(status))
  }

  async #write(file: string, data: Readable): Promise<void> {
    const handle = await open(file, 'wx', 0o755)
    try {
      await writeFile(handle, data)
      if (this.platform !== 'win32') await handle.chmod(0o755) // independent of the umask
      await handle.sync()
    } finally {
      await handle.close()
    }
  }
}

/** Removes the files of interrupted installs. */
const removeTemporary = async (folder: string): Promise<void> => {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.tmp'))
  await Promise.all(names.map((name) => rm(path.join(folder, name), { force: true })))
}

/** Collects the body and checks its size and digest. */
const verified = async (
  body: AsyncIterable<Uint8Array>,
  { sha256, bytes }: FfmpegBuild,
): Promise<Uint8Array> => {
  const archive = new Uint8Array(bytes)
  const hash = createHash('sha256')
  let length = 0
  for await (const chunk of body) {
    if (length + chunk.length > bytes) throw new Error(FFMPEG_COPY.checksum)
    archive.set(chunk, length)
    hash.update(chunk)
    length += chunk.length
  }
  if (length !== bytes || hash.digest('hex') !== sha256) throw new Error(FFMPEG_COPY.checksum)
  return archive
}
