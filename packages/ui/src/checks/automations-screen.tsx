/*
 * Shows the page where a sentence becomes an automation and where the stored ones are listed. The
 * sentence goes to the engine through `draft`, the answer lands in the `begunAutomation` store as
 * `drafted`, and the form then takes the place of the sentence box until it is closed. Unsaved
 * work lives in that store, while `opened`, `saving` and the pending question end with the screen.
 * Saving, running, toggling and removing pass through `act`, whose result tells whether the call
 * succeeded.
 */
import type { CheckRow } from '@pelmoria/contract'
import { useId, useState } from 'react'
import {
  ColumnPage,
  Confirm,
  EmptyState,
  LoadingState,
  Notice,
  PageHead,
  type Question,
  usePageStore,
} from '../kit'
import type { ScreenProps } from '../routes/screen'
import { AutomationCard } from './automation-card'
import { AutomationForm, type FormValues } from './automation-form'
import { begunAutomation } from './begun-automation'
import { SentenceBox } from './sentence-box'
import { AUTOMATIONS_UI } from './texts'
import { useChecks } from './use-checks'

const valuesOf = ({ id, title, schedule, scheduleText, automation }: CheckRow): FormValues => {
  // A timed automation may have no `after`, and the form needs an empty string there: with
  // undefined, both of its radios would count as checked.
  const { after = '', prompt = '' } = automation ?? {}
  return { id, title, schedule, scheduleText, after, prompt }
}

/** Updates the fields that the person has not changed, when the automation is stored from elsewhere. */
const withStored = (form: FormValues, now: FormValues): FormValues => {
  // The base is the stored copy that the edit began from. If title and base are both "A" and the
  // engine now has "B", the form takes "B"; a title changed to "C" stays. Schedule and event are
  // compared together, as they make up one trigger. Without `stored` the current row is the base,
  // so nothing that differs from it is replaced.
  const { title, prompt, schedule, after } = form.stored ?? now
  return {
    ...form,
    ...(form.title === title && { title: now.title }),
    ...(form.prompt === prompt && { prompt: now.prompt }),
    ...(form.schedule === schedule &&
      form.after === after && {
        schedule: now.schedule,
        after: now.after,
        scheduleText: now.scheduleText,
      }),
    stored: now,
  }
}

/** Lists the automations, and turns a sentence of the person into a new one. */
export const AutomationsScreen = ({ client, onRoute }: ScreenProps<'automations'>) => {
  const { view, error, act } = useChecks(client)
  const { sentence, drafting, failure, drafted, edited } = usePageStore(begunAutomation)
  // An arrow function on the store, so it keeps its `this` when taken out like this.
  const { change } = begunAutomation
  /**
   * An automation that was opened but not changed. It is forgotten with the screen, since others may change it
   * meanwhile.
   */
  const [opened, setOpened] = useState<FormValues>()
  const [formClosed, setFormClosed] = useState(false)
  const [saving, setSaving] = useState(false)
  const [writing, setWriting] = useState(false)
  const [question, setQuestion] = useState<Question>()
  const listId = useId()
  // A draft may arrive while the person types the next sentence. Opening its form then would catch the rest of the
  // typing.
  const draftWaits = writing && sentence !== drafted?.sentence
  // The form shows the automation that was opened last, or else the one that was edited last, or else the draft. The
  // draft may arrive during an edit.
  const begun = opened ?? edited.at(-1) ?? (draftWaits ? undefined : drafted)
  // A draft has no id, and an automation removed elsewhere has no row. In both cases the begun
  // values are shown as they are.
  const row = begun?.id && view?.checks.find(({ id }) => id === begun.id)
  const form = begun && row ? withStored(begun, valuesOf(row)) : begun
  // Reads the store itself and not this render's `edited`, because it also runs after an awaited
  // call, when other edits may have been added.
  const otherEdits = (id: string) => begunAutomation.state.edited.filter((edit) => edit.id !== id)
  // The first change moves an opened automation into the store. The edit goes to the end, which is
  // where the form looks: with edits a and b, a change to a leaves b, a.
  const setForm = (values: FormValues) => {
    setOpened(undefined)
    change(values.id ? { edited: [...otherEdits(values.id), values] } : { drafted: values })
  }
  // Clears only what belongs to this id, since a save may finish after the person has opened
  // another automation. The next edit or a waiting draft then appears, if there is one.
  const closeForm = (id?: string) => {
    setOpened((now) => (now?.id === id ? undefined : now))
    change(id ? { edited: otherEdits(id) } : { drafted: undefined })
    setFormClosed(true)
  }
  // A failed draft is told only beside the sentence box, not above the list while a form is open.
  const problem = error ?? (form ? undefined : failure)
  const mine = view?.checks.filter(({ automation }) => automation)

  const draft = async () => {
    if (drafted) return setWriting(false) // shows the draft that is already there
    // Ctrl+Enter or Cmd+Enter gets here even while the button is disabled, so blank text is
    // refused here too.
    if (drafting || !sentence.trim()) return
    change({ drafting: true, failure: undefined })
    const answer = client.call('automations.draft', { text: sentence })
    // Both outcomes become changes to the store, so `drafting` ends after a failure as well. The
    // empty `after` stands before the spread, so that an event named by the draft wins.
    const result = await answer.then(
      (draft) => ({ drafted: { after: '', ...draft, sentence } }),
      ({ message }: Error) => ({ failure: message }),
    )
    change({ drafting: false, ...result })
  }

  const save = async ({ id, title, schedule, after, prompt, sentence }: FormValues) => {
    setSaving(true)
    // Sends either the event or the schedule, since the form keeps a schedule behind a chosen
    // event. A new automation has no `id` to send.
    const fields = { ...(id && { id }), title, ...(after ? { after } : { schedule }), prompt }
    if (await act(client.call('automations.save', fields))) {
      closeForm(id)
      // Meanwhile the person may have typed the next sentence.
      if (begunAutomation.state.sentence === sentence) change({ sentence: '' })
    }
    setSaving(false)
  }

  const runNow = async (id: string) => {
    if (await act(client.call('checks.runNow', { id }))) onRoute({ kind: 'zun' })
  }

  const askToRemove = (id: string, title: string) =>
    setQuestion({
      text: AUTOMATIONS_UI.removeConfirm(title),
      answer: AUTOMATIONS_UI.remove,
      // Closing also drops the unsaved changes, which would otherwise stay in `edited` and keep
      // appearing as a form.
      run: async () => {
        if (await act(client.call('automations.remove', { id }))) closeForm(id)
      },
    })

  return (
    <ColumnPage label={AUTOMATIONS_UI.title}>
      <PageHead title={AUTOMATIONS_UI.title} lead={AUTOMATIONS_UI.lead} />
      {form ? (
        <AutomationForm
          key={form.id}
          values={form}
          events={view?.events ?? []}
          saving={saving}
          onChange={setForm}
          onSave={() => save(form)}
          onCancel={() => closeForm(form.id)}
        />
      ) : (
        <SentenceBox
          text={sentence}
          drafting={drafting}
          afterForm={formClosed}
          onChange={(text) => change({ sentence: text })}
          onWriting={setWriting}
          onDraft={draft}
        />
      )}
      {problem && <Notice tone="failed">{problem}</Notice>}
      <section aria-labelledby={listId} className="flex flex-col gap-2 pt-2">
        <h2 id={listId} className="text-lg font-semibold">
          {AUTOMATIONS_UI.list}
        </h2>
        {!mine && !error && <LoadingState>{AUTOMATIONS_UI.loading}</LoadingState>}
        {mine?.length === 0 && <EmptyState>{AUTOMATIONS_UI.empty}</EmptyState>}
        <ul className="flex flex-col gap-2 empty:hidden">
          {mine?.map((row) => {
            const { id, title } = row
            return (
              <AutomationCard
                key={id}
                row={row}
                onToggle={(enabled) => act(client.call('checks.toggle', { id, enabled }))}
                onRun={() => runNow(id)}
                onEdit={() => {
                  // Unsaved changes come back in place of the stored values. `setForm` moves them
                  // to the end of `edited`, so that their form is the one shown.
                  const unsaved = edited.find((edit) => edit.id === id)
                  if (unsaved) setForm(unsaved)
                  else setOpened({ ...valuesOf(row), stored: valuesOf(row) })
                }}
                onRemove={() => askToRemove(id, title)}
              />
            )
          })}
        </ul>
      </section>
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </ColumnPage>
  )
}
