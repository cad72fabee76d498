/*
 * Shows one app as a list entry, with its state, its install or remove button and its setup.
 * Changes go to the engine through `client.call`. The card itself never alters `installed`, so it
 * looks different only once the parent passes a new `app`. Installing starts at the first click,
 * while removing first opens a question in place of the button. Both report failures into the same
 * `error`, shown below.
 */
import type { AppEntry, EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../client/use-change'
import { Badge, Button, CheckIcon, classes, GridIcon, InlineConfirm, Notice } from '../kit'
import { APP_DETAILS } from './app-details'
import { APPS_UI } from './texts'

/**
 * With `remote` set, the card only informs: the button and the setup section are left out.
 */
type Props = { app: AppEntry; client: EngineClient; remote: boolean }

export const AppCard = ({ app, client, remote }: Props) => {
  const { id, name, installed } = app
  // Another PC's engine may be newer than this page and list apps that are unknown here.
  const { icon: Icon = GridIcon, removeKeeps = APPS_UI.removeKeeps, setup: Setup } = APP_DETAILS[id] ?? {}
  // Undefined means that the question has never been open. Only "closed" gives the button the
  // focus, so a freshly loaded list does not pull the focus to its buttons.
  const [question, setQuestion] = useState<'open' | 'closed'>()
  const asking = question === 'open'
  // Closes the question once the new `app` shows the removal. Setting state while rendering makes
  // React render again at once, and `asking` is then false, so this does not loop. Otherwise the
  // question would stay open for an app that is gone.
  if (asking && !installed) setQuestion('closed')
  const [error, setError] = useState<string | null>(null)
  // Separate from `removing`, so that each has its own `busy`. The button also checks `!installed`
  // before it shows the installing text, since the list may change before the call has ended.
  const installing = useChange(setError)
  const removing = useChange(setError)

  const install = () => installing.change(() => client.call('apps.install', { id }))
  const remove = () => removing.change(() => client.call('apps.remove', { id }))

  return (
    <li aria-label={name} className="flex gap-4 rounded-xl border p-4">
      <span
        className={classes(
          'grid size-10 shrink-0 place-items-center rounded-xl transition-colors',
          installed ? 'bg-accent text-primary-foreground' : 'bg-accent-soft text-accent-text',
        )}
      >
        <Icon size={20} />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-3">
        <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
          <About app={app} />
          {!remote && !asking && (
            <Button
              // Returns the focus to this button after the question in its place has closed.
              autoFocus={question === 'closed'}
              variant={installed ? 'ghost' : 'secondary'}
              className={installed ? 'text-danger' : undefined}
              loading={installing.busy && !installed && APPS_UI.installing}
              onClick={installed ? () => setQuestion('open') : install}
            >
              {installed ? APPS_UI.remove : APPS_UI.install}
            </Button>
          )}
        </div>
        {asking && (
          <InlineConfirm
            label={APPS_UI.removeAsk(name)}
            confirmLabel={APPS_UI.removeAgree}
            variant="danger"
            busy={removing.busy}
            onAgree={remove}
            onCancel={() => setQuestion('closed')}
          >
            <h3 className="font-semibold">{APPS_UI.removeAsk(name)}</h3>
            <p className="mt-1 text-muted-foreground">{removeKeeps}</p>
          </InlineConfirm>
        )}
        {error && <Notice tone="failed">{error}</Notice>}
        {installed && !remote && Setup && (
          <section aria-label={APPS_UI.setup(name)} className="border-t pt-3 max-md:-ml-14">
            <Setup client={client} />
          </section>
        )}
      </div>
    </li>
  )
}

/**
 * The texts in `needs` serve as React keys, so they must differ within one app.
 */
const About = ({ app: { name, description, needs, installed } }: { app: AppEntry }) => (
  <div className="min-w-0 flex-1 basis-56">
    <div className="flex flex-wrap items-center gap-x-2">
      <h2 className="text-lg font-semibold">{name}</h2>
      {installed && (
        <Badge tone="done">
          <CheckIcon size={12} />
          {APPS_UI.installed}
        </Badge>
      )}
    </div>
    <p className="text-sm text-muted-foreground">{description}</p>
    <ul aria-label={APPS_UI.needs} className="mt-2 flex flex-wrap gap-1">
      {needs.map((need) => (
        <li key={need} className="rounded-lg bg-muted px-2 py-1 text-xs text-muted-foreground">
          {need}
        </li>
      ))}
    </ul>
  </div>
)
