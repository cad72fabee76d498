import { errorText } from './error-text'

/** What the person reads when something that they asked for could not be stored. */
export const DISK_FULL = '디스크가 가득 차서 저장하지 못했어요 · 공간을 비운 뒤 다시 해 주세요'

// The second is the database's index of its journal, which could not grow.
const CODES: readonly unknown[] = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT']

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && CODES.includes((error as NodeJS.ErrnoException).code)

/** The text of a failure in background work, which the person reads later. */
export const failureText = (error: unknown): string => (isDiskFull(error) ? DISK_FULL : errorText(error))
