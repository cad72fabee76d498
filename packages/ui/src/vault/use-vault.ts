import type { EngineClient, SecretInput } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useAction } from '../settings/use-action'
import type { Draft } from './draft'
import type { ImportRow } from './import/plan-import'
import { type ImportFailure, readImport, saveImport } from './import/save-import'
import { VAULT_UI } from './texts'

/** During an import every saved row causes an event. The list is reloaded only once for this many rows. */
const ROWS_BETWEEN_RELOADS = 50

/** A planned import. Its rows contain the passwords, which are dropped together with it. */
interface Importing {
  rows: ImportRow[]
  /** The number of processed rows; undefined until saving begins. */
  done?: number
}

/**
 * The unsaved form. It outlives the screen, which the person may leave to look something up, but it is only kept in
 * memory.
 */
const unsavedForm: { draft?: Draft } = {}

/** The state of the vault's screen, with the functions of its buttons. */
export const useVault = (client: EngineClient) => {
  const [form, setForm] = useState<{ opened: number; draft?: Draft }>({ opened: 0, ...unsavedForm })
  const [importing, setImporting] = useState<Importing>()
  const [failures, setFailures] = useState<ImportFailure[]>([])
  const { busy, note, setNote, run } = useAction()
  const { answer, problem, reload } = useAnswer(
    client,
    'vault.list',
    {},
    ({ type }) => type === 'vault.changed' && (importing?.done ?? 0) % ROWS_BETWEEN_RELOADS === 0,
  )
  const secrets = answer?.secrets ?? []
  const setDraft = (draft?: Draft) => {
    unsavedForm.draft = draft
    setForm((now) => ({ ...now, draft }))
  }
  /** Closes the form only if it still shows this secret, since another one may have been opened meanwhile. */
  const closeForm = (id?: string) => {
    if (unsavedForm.draft?.id === id) unsavedForm.draft = undefined
    setForm((now) => (now.draft?.id === id ? { ...now, draft: undefined } : now))
  }
  /** Errors are shown in the status line. */
  const change = (call: Promise<unknown>) => run('change', () => call.then(reload).then(() => undefined))

  return {
    listing: problem === undefined ? answer : undefined,
    note,
    form,
    importing,
    failures,
    setDraft,
    openForm: (draft: Draft) => {
      unsavedForm.draft = undefined
      setNote(undefined) // "Saved" would seem to refer to this form
      setForm(({ opened }) => ({ opened: opened + 1, draft }))
    },
    save: (secret: SecretInput) =>
      busy !== 'save' &&
      run('save', async () => {
        await client.call('vault.put', { secret })
        closeForm(secret.id)
        void reload()
        return { tone: 'done', children: VAULT_UI.saved }
      }),
    copy: (id: string, field: string) =>
      run(
        'copy',
        async () =>
          (await client.call('vault.copy', { id, field })).ok
            ? { tone: 'done', children: VAULT_UI.copied }
            : { tone: 'failed', children: VAULT_UI.notCopied },
        () => VAULT_UI.notCopied,
      ),
    revoke: (id: string, grant: string) => change(client.call('vault.revokeGrant', { id, grant })),
    remove: (id: string) => change(client.call('vault.remove', { id }).then(() => closeForm(id))),
    askAgain: (origin: string) => void client.call('vault.askAgain', { origin }).then(reload, reload),

    planImport: (file: File) =>
      run('plan', async () => {
        setFailures([])
        const plan = await readImport(file, secrets)
        if ('why' in plan) return { tone: 'failed', children: plan.why }
        setImporting(plan)
      }),
    cancelImport: () => setImporting(undefined),
    saveImport: ({ rows }: Importing) =>
      run('import', async () => {
        const { saved, failed } = await saveImport(client, rows, secrets, (done) =>
          setImporting({ rows, done }),
        )
        setImporting(undefined)
        setFailures(failed)
        void reload()
        return { tone: 'done', children: VAULT_UI.importDone(saved, failed.length) }
      }),
  }
}
