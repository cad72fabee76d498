import { memo } from 'react'
import { Button, ScrollArea } from '../../kit'
import { Footnote } from '../../settings/parts'
import { dotted, hostOf, VAULT_UI } from '../texts'
import type { ImportRow } from './plan-import'

type Props = { rows: ImportRow[]; done?: number; onSave: () => void; onCancel: () => void }

/** Shows what an import will do, without any passwords. */
export const ImportPanel = ({ rows, done, onSave, onCancel }: Props) => {
  const newCount = rows.filter(({ status }) => status === 'new').length
  const saving = done !== undefined
  return (
    <section
      ref={focusPanel}
      tabIndex={-1}
      aria-label={VAULT_UI.importTitle}
      className="flex flex-col gap-3 rounded-xl border p-4 outline-none"
    >
      <h3 className="text-lg font-semibold">{VAULT_UI.importTitle}</h3>
      <Footnote>{VAULT_UI.importHint}</Footnote>
      <p className="text-sm font-medium">{VAULT_UI.importSummary(newCount, rows.length - newCount)}</p>
      <PlannedRows rows={rows} />
      <div className="flex justify-end gap-2">
        <Button disabled={saving} onClick={onCancel}>
          {VAULT_UI.cancel}
        </Button>
        <Button variant="primary" disabled={saving || newCount === 0} onClick={onSave}>
          {/* Without the span, the button would fade its text in again for every row, which made it unreadable. */}
          {saving ? <span>{VAULT_UI.importSaving(done, newCount)}</span> : VAULT_UI.importSave(newCount)}
        </Button>
      </div>
    </section>
  )
}

const focusPanel = (panel: HTMLElement | null) => panel?.focus()

const PlannedRows = memo(({ rows }: Pick<Props, 'rows'>) => (
  <ScrollArea label={VAULT_UI.importTitle} className="max-h-72 rounded-lg bg-muted px-3 py-2">
    <ul className="text-sm">
      {rows.map((row) => {
        const login = dotted(row.origin && hostOf(row.origin), row.username)
        return (
          <li
            key={row.line}
            className="flex gap-3 py-1 [contain-intrinsic-size:auto_28px] [content-visibility:auto]"
          >
            <span className="min-w-16 shrink-0 text-muted-foreground tabular-nums">
              {VAULT_UI.importLine(row.line)}
            </span>
            <span className="min-w-0 text-muted-foreground wrap-anywhere">
              {row.status === 'new' ? (
                <>
                  <span className="mr-1 font-medium text-foreground">{row.name}</span> {login}
                </>
              ) : (
                <>
                  {login && `${login} — `}
                  <span className="text-warning">{row.why}</span>
                </>
              )}
            </span>
          </li>
        )
      })}
    </ul>
  </ScrollArea>
))
