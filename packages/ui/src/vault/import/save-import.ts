import type { EngineClient, VaultItemView } from '@pelmoria/contract'
import {
  IMPORT_MAX_SIZE,
  type ImportPlan,
  type ImportRow,
  importInput,
  planImport,
  storedLogin,
} from './plan-import'
import { IMPORT_COPY } from './texts'

export interface ImportFailure {
  line: number
  why: string
}

export const readImport = async (file: File, kept: readonly VaultItemView[]): Promise<ImportPlan> =>
  file.size > IMPORT_MAX_SIZE ? { why: IMPORT_COPY.tooBig } : planImport(await file.text(), kept)

/** Stores the new rows one after another. A row that fails does not stop the others. */
export const saveImport = async (
  client: Pick<EngineClient, 'call'>,
  rows: readonly ImportRow[],
  shown: readonly VaultItemView[],
  onProgress: (done: number) => void,
): Promise<{ saved: number; failed: ImportFailure[] }> => {
  onProgress(0)
  const { secrets } = await client.call('vault.list', {}).catch(() => ({ secrets: shown }))
  const fresh = rows.filter((row) => row.status === 'new')
  const failed: ImportFailure[] = []
  for (const [at, row] of fresh.entries()) {
    const { line } = row
    const kept = storedLogin(secrets, row.origin, row.username)
    if (kept) failed.push({ line, why: IMPORT_COPY.kept(kept.name) })
    else {
      await client
        .call('vault.put', { secret: importInput(row) })
        .catch(({ message }: Error) => failed.push({ line, why: message }))
    }
    onProgress(at + 1)
  }
  return { saved: fresh.length - failed.length, failed }
}
