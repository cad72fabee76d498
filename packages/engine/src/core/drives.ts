// Reading a folder on an unreachable network drive can block for minutes or forever, and most file calls here are
// synchronous. So the drive is first checked asynchronously.
import { execFile } from 'node:child_process'
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { bounded } from './bounded'
import { isWithin } from './is-within'
import { readIfPresent } from './read-if-present'

const NETWORK_TYPE = /^(?:nfs|cifs|smb|9p|afs|ceph|davfs|fuse\.)/

/** The folders where file systems of this type are mounted. Empty except on Linux. */
export const mountPoints = (type = /./): string[] =>
  String(readIfPresent('/proc/self/mounts') ?? '')
    .split('\n')
    .map((line) => line.split(' '))
    .filter(([, , its = '']) => type.test(its))
    .map(([, point = '']) => point.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(parseInt(code, 8))))

/** The drive that contains a folder. Null for a drive that is always reachable. */
const driveOf = (folder: string): string | null => {
  if (process.platform === 'win32') {
    const { root } = path.parse(path.resolve(folder))
    return root.slice(0, 2).toUpperCase() === process.env.SystemDrive?.toUpperCase() ? null : root
  }
  if (process.platform === 'darwin') return /^\/Volumes\/[^/]+/.exec(folder)?.[0] ?? null
  return mountPoints(NETWORK_TYPE).find((point) => isWithin(point, folder)) ?? null
}

/**
 * Runs `ls` as a separate process, since a blocked file call would keep this process from ending. On Windows every file
 * call ends after some time.
 */
const probe = (folder: string): Promise<unknown> =>
  process.platform === 'win32' ? stat(folder) : promisify(execFile)('ls', ['-d', '--', folder])

/** How long a result is used before the drive is checked again. */
const FRESH_MS = 3000

interface DriveCheck {
  began: number
  /** The time until which the result is used. */
  until: number
  /** Whether the drive responds. Resolves when that is known, which may take very long. */
  responds: Promise<boolean>
}

export class Drives {
  /** Only one check runs for each drive: a few that never end would block all other file access. */
  private readonly checks = new Map<string, DriveCheck>()
  /** The unreachable drives, each with a callback for when it responds again. */
  private readonly away = new Map<string, () => void>()

  /**
   * A drive that does not respond within `patience` counts as unreachable until it does. A sleeping disk wakes up
   * within `wakeTime`. Both are in milliseconds.
   */
  constructor(
    private readonly driveOf: (folder: string) => string | null,
    private readonly probe: (folder: string) => Promise<unknown>,
    private readonly patience: number,
    private readonly wakeTime: number,
  ) {}

  /** Whether the folder is on a drive that can become unreachable. */
  readonly mayBeAway = (folder: string): boolean => this.driveOf(folder) !== null

  /** Whether the folder can be read without a long wait. If not, `back` is called once the drive responds again. */
  readonly isReachable = async (folder: string, back?: () => void): Promise<boolean> => {
    const drive = this.driveOf(folder)
    if (drive === null) return true
    const check = this.checkDrive(drive, folder)
    if (!this.away.has(drive)) return this.responds(drive, check, this.patience, back)
    if (back) this.away.set(drive, back)
    return false
  }

  /** Like `isReachable`, but also waits for a sleeping disk to wake up. For work that should not be skipped. */
  readonly wakeDrive = async (folder: string): Promise<boolean> => {
    const drive = this.driveOf(folder)
    return drive === null || this.responds(drive, this.checkDrive(drive, folder), this.wakeTime)
  }

  /** Whether the folder's drive did not respond at the last check. Also starts a new check for the next call. */
  readonly isAway = (folder: string): boolean => {
    const drive = this.away.size > 0 ? this.driveOf(folder) : null
    if (drive === null || !this.away.has(drive)) return false
    this.checkDrive(drive, folder)
    return true
  }

  /** Calls `work` if the folder is reachable: synchronously for a drive that always is, otherwise after a check. */
  readonly whenReachable = (folder: string, work: () => void): void => {
    if (this.mayBeAway(folder)) {
      this.isReachable(folder)
        .then((reachable) => reachable && work())
        .catch(() => {}) // the drive became unreachable during the work
    } else work()
  }

  private async responds(
    drive: string,
    check: DriveCheck,
    patience: number,
    back?: () => void,
  ): Promise<boolean> {
    const ms = Math.max(0, check.began + patience - performance.now())
    const responds = await bounded(check.responds, { ms }).catch(() => false)
    if (!responds) this.away.set(drive, back ?? this.away.get(drive) ?? (() => {}))
    return responds
  }

  private checkDrive(drive: string, folder: string): DriveCheck {
    const cached = this.checks.get(drive)
    if (cached && performance.now() < cached.until) return cached
    const began = performance.now()
    const finishCheck = (responds: boolean): boolean => {
      check.until = responds ? performance.now() + FRESH_MS : 0
      if (responds) {
        const onReturn = this.away.get(drive)
        this.away.delete(drive)
        onReturn?.()
      }
      return responds
    }
    const responds = this.probe(folder).then(
      () => finishCheck(true),
      // a quick failure means that the drive responds but the folder does not exist
      () => finishCheck(performance.now() - began < this.patience),
    )
    const check: DriveCheck = { began, until: Number.POSITIVE_INFINITY, responds }
    this.checks.set(drive, check)
    return check
  }
}

export const { mayBeAway, isReachable, wakeDrive, isAway, whenReachable } = new Drives(
  driveOf,
  probe,
  2000,
  15_000,
)
