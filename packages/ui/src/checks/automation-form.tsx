/*
 * Renders the controlled form in which a person corrects an automation before it is stored. No
 * field value is held here: an edit sends a whole new `FormValues` object up through `onChange`,
 * and the parent hands it back as `values`. `Trigger` switches between a timed schedule and an
 * event, and a non-empty `after` is what marks the event as chosen. Submitting calls `onSave`
 * without arguments, so the parent saves the values that it passed in.
 */
import type { DeclaredEventRow } from '@pelmoria/contract'
import { type ComponentProps, useId } from 'react'
import { Button, fieldClass, Labelled, tickClass } from '../kit'
import { Footnote } from '../settings/parts'
import { AUTOMATIONS_UI } from './texts'

export interface FormValues {
  /** The id of an automation that is edited; absent for a new one. */
  id?: string
  title: string
  /**
   * A cron expression. It is kept while an event is chosen, so that switching back to the timed
   * trigger restores it.
   */
  schedule: string
  /** The event that starts the automation; empty for a timed one. */
  after: string
  prompt: string
  /** The trigger in words, from the engine. Absent once the person has changed the trigger. */
  scheduleText?: string
  /** The sentence that the AI made this draft from. */
  sentence?: string
  /** The stored automation, to detect which fields the person has changed. */
  stored?: FormValues
}

type Props = {
  values: FormValues
  events: readonly DeclaredEventRow[]
  saving: boolean
  onChange: (values: FormValues) => void
  onSave: () => void
  onCancel: () => void
}

/**
 * Every day at 09:00: minute 0, hour 9. It fills in when the person picks the timed trigger while
 * `schedule` is empty.
 */
const DEFAULT_SCHEDULE = '0 9 * * *'

/** The form for a draft or a stored automation, which the person corrects and confirms. */
export const AutomationForm = ({ values, events, saving, onChange, onSave, onCancel }: Props) => {
  const label = values.id ? AUTOMATIONS_UI.edit : AUTOMATIONS_UI.make
  return (
    <form
      aria-label={label}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page, which ends the
        // running app state.
        event.preventDefault()
        onSave()
      }}
      className="flex flex-col gap-4 rounded-xl border p-4"
    >
      <h2 className="text-sm font-semibold">{label}</h2>
      <Labelled label={AUTOMATIONS_UI.name}>
        <input
          // biome-ignore lint/a11y/noAutofocus: the person has just opened the form, perhaps from far below
          autoFocus
          value={values.title}
          onChange={({ target }) => onChange({ ...values, title: target.value })}
          className={fieldClass()}
        />
      </Labelled>
      <Trigger values={values} events={events} onChange={onChange} />
      <Labelled label={AUTOMATIONS_UI.prompt}>
        <textarea
          rows={6}
          value={values.prompt}
          onChange={({ target }) => onChange({ ...values, prompt: target.value })}
          className={fieldClass()}
        />
      </Labelled>
      <div className="flex justify-end gap-2">
        <Button onClick={onCancel}>{AUTOMATIONS_UI.cancel}</Button>
        <Button type="submit" variant="primary" loading={saving && AUTOMATIONS_UI.save}>
          {AUTOMATIONS_UI.save}
        </Button>
      </div>
    </form>
  )
}

const Trigger = ({ values, events, onChange }: Pick<Props, 'values' | 'events' | 'onChange'>) => {
  const { schedule, after, scheduleText } = values
  const name = useId()
  // Edits of the trigger go through here because `scheduleText` describes the trigger as it was
  // before. Typing `0 10 * * *` over `0 9 * * *` thus hides the old wording at once instead of
  // contradicting the field.
  const change = (trigger: Partial<FormValues>) =>
    onChange({ ...values, ...trigger, scheduleText: undefined })
  // The event choice is disabled only if there is nothing to pick and nothing picked. An
  // automation whose event is no longer declared keeps it enabled, and the select adds the bare id
  // as an option so that the current value stays visible.
  const noEvents = events.length === 0 && !after
  return (
    <>
      <fieldset>
        <legend className="text-xs font-medium text-muted-foreground">{AUTOMATIONS_UI.trigger}</legend>
        <div className="flex flex-wrap gap-x-5">
          <Choice
            name={name}
            checked={!after}
            onChange={() => change({ after: '', schedule: schedule || DEFAULT_SCHEDULE })}
          >
            {AUTOMATIONS_UI.triggerSchedule}
          </Choice>
          <Choice
            name={name}
            checked={after !== ''}
            disabled={noEvents}
            onChange={() => change({ after: events[0]?.id ?? '' })}
          >
            {AUTOMATIONS_UI.triggerAfter}
          </Choice>
        </div>
        {noEvents && <Footnote>{AUTOMATIONS_UI.noEvents}</Footnote>}
      </fieldset>
      {after ? (
        <Labelled label={AUTOMATIONS_UI.after}>
          <select
            value={after}
            onChange={({ target }) => change({ after: target.value })}
            className={fieldClass()}
          >
            {!events.some(({ id }) => id === after) && <option value={after}>{after}</option>}
            {events.map(({ id, title, project }) => (
              <option key={id} value={id}>{`${title} (${project})`}</option>
            ))}
          </select>
        </Labelled>
      ) : (
        <div className="flex flex-col gap-1">
          <Labelled label={AUTOMATIONS_UI.schedule}>
            <input
              value={schedule}
              spellCheck={false}
              onChange={({ target }) => change({ schedule: target.value })}
              className={fieldClass('font-mono')}
            />
          </Labelled>
          {scheduleText && <Footnote>{scheduleText}</Footnote>}
        </div>
      )}
    </>
  )
}

/**
 * `type` and `className` stand after the spread, so a caller cannot replace them. The radios form
 * one group through the `name` that the caller passes.
 */
const Choice = ({ children, ...input }: ComponentProps<'input'>) => (
  <label className="flex h-8 items-center gap-2 text-sm has-disabled:text-muted-foreground">
    <input {...input} type="radio" className={tickClass()} />
    {children}
  </label>
)
