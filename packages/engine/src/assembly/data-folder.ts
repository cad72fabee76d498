import { chmodSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { type Db, fileTrouble, openDb } from '../core'

const DAMAGED = '대화를 저장한 파일이 깨져서 열지 않았어요. 파일은 건드리지 않고 그대로 두었어요.'

/** The messages for the person, by the database's error code. */
const PROBLEMS: Record<string, string> = {
  SQLITE_NOTADB: DAMAGED,
  SQLITE_CORRUPT: DAMAGED,
  SQLITE_BUSY:
    '대화를 저장한 파일을 다른 프로그램이 쓰고 있어요. 그 프로그램을 닫은 다음 다시 시작해 주세요.',
}

/** Opens the engine's database in the data folder. Creates both if they are missing, without access for other users. */
export const openDataFolder = (dataDir: string): Db => {
  mkdirSync(dataDir, { recursive: true })
  restrict(dataDir, 0o700)
  const file = path.join(dataDir, 'engine.db')
  try {
    const db = openDb(file)
    for (const suffix of ['', '-wal', '-shm']) restrict(file + suffix, 0o600)
    return db
  } catch (error) {
    const problem = fileTrouble(error) ?? PROBLEMS[(error as { code?: string }).code ?? '']
    throw problem ? new Error(`${problem}\n${file}`, { cause: error }) : error
  }
}

const restrict = (target: string, mode: number): void => {
  try {
    chmodSync(target, mode)
  } catch {
    // Some file systems have no permissions. The database must open there too.
  }
}
