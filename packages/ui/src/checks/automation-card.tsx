/*
 * Draws one check as a card whose content depends on whether its automation carries a `declared`
 * part. With it, the card names the project and shows the last result and the command for a rerun;
 * without it, the card shows the prompt and the controls to switch, edit and remove. The card
 * holds no state: each action goes to a callback, and the result becomes visible through a new
 * `row`.
 */
import type { CheckAutomation, CheckRow } from '@pelmoria/contract'
import { Badge, Button, CodeBlock, classes, Switch, shortTime } from '../kit'
import { checkLine } from './check-line'
import { AUTOMATIONS_UI } from './texts'

/**
 * The callbacks other than `onToggle` get no arguments and none gets an id, so the parent has to
 * bind them to this row.
 */
type Props = {
  row: CheckRow
  /**
   * Receives the state the person wants, not the current one: switching off an enabled automation
   * passes false.
   */
  onToggle: (on: boolean) => void
  /**
   * The button is disabled while `row.running` is true, so a run cannot be started from here
   * during another.
   */
  onRun: () => void
  /**
   * Like `onToggle` and `onRemove`, this is never called for a declared step, whose card lacks the
   * control.
   */
  onEdit: () => void
  onRemove: () => void
}

/** One of the person's automations, or a step of a project's scripts. Such a step can only be run again. */
export const AutomationCard = ({ row, onToggle, onRun, onEdit, onRemove }: Props) => {
  const { title, enabled, running, automation } = row
  // Also undefined when the row has no automation at all; such a row gets the full set of controls
  // and an empty prompt.
  const declared = automation?.declared
  return (
    <li aria-label={title} className="flex flex-col gap-1 rounded-xl border p-4 pt-3 text-sm wrap-anywhere">
      <div className="flex min-h-8 flex-wrap items-center gap-x-3">
        <h3 className="min-w-0 flex-1 basis-32 text-base font-semibold">{title}</h3>
        <Badge tone="quiet" className="max-w-full">
          <span className="truncate">
            {declared ? AUTOMATIONS_UI.byScript(declared.project) : AUTOMATIONS_UI.byApp}
          </span>
        </Badge>
        {!declared && (
          <Switch
            aria-label={AUTOMATIONS_UI.toggle(title)}
            checked={enabled}
            onChange={({ target }) => onToggle(target.checked)}
          />
        )}
      </div>
      {declared ? (
        <DeclaredStep {...declared} scheduleText={row.scheduleText} />
      ) : (
        <>
          <p className="text-xs text-muted-foreground">{checkLine(row)}</p>
          <p className="mt-1 line-clamp-2">{automation?.prompt}</p>
        </>
      )}
      <div className="mt-2 flex flex-wrap gap-1">
        <Button disabled={running} onClick={onRun}>
          {AUTOMATIONS_UI.runNow}
        </Button>
        {!declared && (
          <>
            <Button variant="ghost" onClick={onEdit}>
              {AUTOMATIONS_UI.edit}
            </Button>
            <Button variant="ghost" className="text-danger" onClick={onRemove}>
              {AUTOMATIONS_UI.remove}
            </Button>
          </>
        )}
      </div>
    </li>
  )
}

/**
 * `NonNullable` allows the fields of `declared` to be spread as props once the card has checked
 * that it exists. The schedule is added because it belongs to the row.
 */
type StepProps = NonNullable<CheckAutomation['declared']> & { scheduleText: string }

/**
 * Only a last run with `ok` false is red. Before the first run `last?.ok` is undefined, so the
 * note that there is none keeps the quiet colour.
 */
const DeclaredStep = ({ scheduleText, last, about, rerun, dir }: StepProps) => (
  <>
    <p className="text-xs text-muted-foreground">
      {scheduleText} ·{' '}
      <span className={classes(last?.ok === false && 'text-danger')}>
        {last ? AUTOMATIONS_UI.last(shortTime(last.at), last.ok, last.detail) : AUTOMATIONS_UI.noLast}
      </span>
    </p>
    <p className="my-1">{about}</p>
    <CodeBlock caption={AUTOMATIONS_UI.rerun} code={rerun} />
    <p className="text-xs text-muted-foreground">{AUTOMATIONS_UI.rerunHint(dir)}</p>
  </>
)
