// The platform's update installer. An installation is a folder with
//
//   pelmoria.mjs    the launcher, which starts the version that `current` names
//   current         one version number
//   versions/1.2.3  a whole application with its packages
//
// An update is made ready beside the running version, and installed by replacing `current` in one rename. The running
// version is never touched, so a kill at any step leaves a version that starts.
import { existsSync, readFileSync } from 'node:fs'
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { renameFolder, writeFileDurableSync } from '@pelmoria/engine/basics'
import { type FeedOptions, FeedUpdater, requireWritable } from './feed-updater'
import type { UpdateFile } from './manifest'

interface PackageInstallerOptions extends FeedOptions {
  /** The folder that contains the launcher. */
  installation: string
  quit(relaunch: boolean): void
}

const TEXTS = {
  notWritable: '앱 폴더에 쓸 수 없어 업데이트할 수 없어요 — 쓸 수 있는 폴더로 옮겨 주세요',
  replaced: '앱 폴더에 다른 버전이 설치돼 있어요 — pelmoria를 다시 시작해 주세요',
}

/** Windows may still lock some files. Those are removed before the next download. */
const removeIfPossible = (place: string) =>
  rm(place, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})

export class PackageInstaller extends FeedUpdater<PackageInstallerOptions> {
  private readonly versions = path.join(this.options.installation, 'versions')
  private readonly current = path.join(this.options.installation, 'current')

  quitAndInstall(_silent?: boolean, relaunch = true): void {
    if (!this.activateUpdate()) return
    this.emit('before-quit-for-update', undefined)
    this.options.quit(relaunch)
  }

  installOnQuit(): void {
    if (this.autoInstallOnAppQuit) this.activateUpdate()
  }

  protected async checkPlace(): Promise<void> {
    await requireWritable([this.options.installation, this.versions], TEXTS.notWritable)
    this.requireRunningIsCurrent()
  }

  protected async prepare(version: string, file: UpdateFile): Promise<string> {
    const { versions } = this
    const running = this.options.version
    // Remove earlier versions, and the rest of an interrupted download.
    for (const name of await readdir(versions))
      if (name !== running) await removeIfPossible(path.join(versions, name))

    const work = await mkdtemp(path.join(versions, 'download-'))
    try {
      await this.download(file, path.join(work, 'update.tar.gz'))
      // A relative name, since some versions of tar take a drive letter for the name of a host.
      const unpack = ['tar', '-x', '-z', '--no-same-owner', '-f', 'update.tar.gz']
      await this.run(unpack, 'update: could not unpack the archive', work)
      const unpacked = path.join(work, 'pelmoria', 'versions', version)
      if (!existsSync(unpacked)) throw new Error(`update: no version ${version} in the archive`)
      // Prepare the new version now, so that it starts fast and without a network.
      await this.run(
        [
          process.execPath,
          path.join(unpacked, 'scripts/release/prepare-update.mjs'),
          path.join(versions, running),
        ],
        'update: could not install the packages of the new version',
      )
      await renameFolder(unpacked, path.join(versions, version))
      return path.join(versions, version)
    } finally {
      await removeIfPossible(work)
    }
  }

  /**
   * Makes the prepared update the version that the launcher starts. Returns false if there is none or if that fails.
   */
  private activateUpdate(): boolean {
    const update = this.takePrepared()
    if (!update) return false
    try {
      this.requireRunningIsCurrent()
      if (!existsSync(update.path)) throw new Error(`update: ${update.path} is gone`)
      writeFileDurableSync(this.current, `${update.version}\n`)
      this.options.log(`installed ${update.version}`)
      return true
    } catch (error) {
      this.emit('error', error as Error)
      return false
    }
  }

  /** The person may have unpacked another release over this one, which an update must not replace. */
  private requireRunningIsCurrent(): void {
    if (readFileSync(this.current, 'utf8').trim() !== this.options.version) throw new Error(TEXTS.replaced)
  }
}
