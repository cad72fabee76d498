/*
 * Gets a new application bundle ready in a work folder and leaves the exchange of bundles to a
 * shell script that outlives the application. `prepare` downloads, unpacks and verifies the
 * archive, then returns the path of the new bundle. Both ways of installing go through
 * `installAfterExit`, which takes the prepared update and starts the script. The script waits for
 * process `pid` to end, so the exchange happens only after a quit.
 */
import { spawn } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { type FeedOptions, FeedUpdater, requireWritable } from './feed-updater'
import type { UpdateFile } from './manifest'
import { SWAP_SCRIPT } from './swap-script'

interface MacSelfUpdaterOptions extends FeedOptions {
  /** The path of the running application bundle. */
  bundle: string
  workDir: string
  pid: number
  quit(): void
}

const NOT_WRITABLE = '앱 폴더에 쓸 수 없어 업데이트할 수 없어요 — 응용 프로그램 폴더로 옮겨 주세요'

/**
 * Updates a macOS bundle that has only an ad-hoc signature. A script replaces the bundle after the application has
 * ended.
 */
export class MacSelfUpdater extends FeedUpdater<MacSelfUpdaterOptions> {
  quitAndInstall(_silent?: boolean, relaunch = true): void {
    if (this.installAfterExit(relaunch)) this.options.quit()
  }

  installOnQuit(): void {
    this.installAfterExit(false)
  }

  /** Returns whether a replacement was scheduled. If that fails, emits "error". */
  installAfterExit(relaunch: boolean): boolean {
    const update = this.takePrepared()
    if (!update) return false
    const { version, bundle, workDir, pid, env, log } = this.options
    const logFailure = ({ message }: Error) => log(`swap could not start: ${message}`)
    try {
      // The person may have installed another build there, which an update must not replace.
      if (versionOf(bundle) !== version) throw new Error(`${bundle} is no longer version ${version}`)
      const script = path.join(workDir, 'swap.sh')
      writeFileSync(script, SWAP_SCRIPT, { mode: 0o755 })
      // The script reads these by position as $1 to $4, and relaunches only if the last one is
      // exactly "1".
      const args = [String(pid), bundle, update.path, relaunch ? '1' : '0']
      log(`swap scheduled: ${args.join(' ')}`)
      // Detached and without pipes to this process, the shell can go on after the application has
      // ended.
      const shell = spawn('/bin/sh', [script, ...args], { env, detached: true, stdio: 'ignore' })
      shell.on('error', logFailure).unref()
      // A shell that cannot be started has no pid and reports the reason later through its "error"
      // event, so `catch` alone would miss it.
      if (shell.pid !== undefined) return true
    } catch (error) {
      logFailure(error as Error)
    }
    this.emit('error', new Error('update: the swap could not start'))
    return false
  }

  protected checkPlace(): Promise<void> {
    const { bundle } = this.options
    // The script renames the bundle within its parent folder, so that folder must be writable too.
    return requireWritable([path.dirname(bundle), bundle], NOT_WRITABLE)
  }

  protected async prepare(version: string, file: UpdateFile): Promise<string> {
    const { workDir } = this.options
    // Without `recursive`, `mkdir` fails on an existing folder, so the old one must go first. That
    // also removes the remains of an earlier update.
    await rm(workDir, { recursive: true, force: true })
    await mkdir(workDir, { mode: 0o700 })
    const zip = path.join(workDir, `pelmoria-${version}.zip`)
    await this.download(file, zip)

    const unpacked = path.join(workDir, 'unpacked')
    await this.run(['ditto', '-x', '-k', zip, unpacked], 'update: could not unpack the zip')
    await rm(zip)
    const bundle = path.join(unpacked, 'pelmoria.app')
    if (!existsSync(bundle)) throw new Error('update: no pelmoria.app in the zip')
    await this.run(['codesign', '--verify', '--deep', bundle], 'update: the new app does not verify')
    return bundle
  }
}

/**
 * Searches the property list as XML text. Without a match the result is undefined, which equals no
 * version, so `installAfterExit` refuses the swap.
 */
const versionOf = (bundle: string): string | undefined =>
  /<key>CFBundleShortVersionString<\/key>\s*<string>(.*?)<\/string>/.exec(
    readFileSync(path.join(bundle, 'Contents', 'Info.plist'), 'utf8'),
  )?.[1]
