/*
 * Lets the person pick a model from a menu whose entries come from `providers.status`. Each press
 * that opens the menu loads the list anew, and a pick sends `session.setModel`. The current model
 * is read from `view`: null stands for the default model, while undefined means that there is
 * nothing to pick, so no button is drawn.
 */
import type { ProviderState } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, ChevronDownIcon, Menu, MenuItem, Spinner, usePopup } from '../../kit'
import { type ControlProps, reasonOf } from '../control-props'
import { MODEL_UI } from './texts'

/** Chooses the model of a Gemini conversation, from the next message on. */
export const ModelPicker = (props: ControlProps) => {
  const model = props.view.provider?.model
  return model === undefined ? null : <ModelMenu {...props} current={model} />
}

const ModelMenu = ({ client, view, onProblem, current }: ControlProps & { current: string | null }) => {
  const popup = usePopup('menu')
  /** Null until they are known. */
  const [models, setModels] = useState<NonNullable<ProviderState['models']> | null>(null)
  const { busy, change } = useChange(onProblem, (error) => reasonOf(error, MODEL_UI.failed))

  // A failed call and a missing Gemini entry both give an empty list, so the menu says that there
  // is nothing to pick instead of showing the checking text for ever. While a reload runs, the
  // earlier list stays.
  const load = () =>
    client.call('providers.status', {}).then(
      ({ providers }) => setModels(providers.find(({ id }) => id === 'gemini')?.models ?? []),
      () => setModels([]),
    )

  // The current model needs no call. When the engine refuses another one, `close` is skipped and
  // the menu stays open.
  const choose = (model: string | null) => {
    if (model === current) popup.close()
    else change(() => client.call('session.setModel', { key: view.key, model }).then(popup.close))
  }

  // Until the list has loaded, or if it lacks the current model, the id itself serves as the name.
  const name =
    current === null ? MODEL_UI.default : (models?.find(({ id }) => id === current)?.name ?? current)
  const entry = (model: string | null, label: string, note?: string) => (
    <MenuItem
      key={model}
      checked={model === current}
      note={note}
      aria-disabled={busy}
      onClick={(event) => {
        event.preventDefault() // The menu closes only after the engine has accepted the choice.
        choose(model)
      }}
    >
      {label}
    </MenuItem>
  )
  return (
    <>
      <Button
        {...popup.button}
        variant="ghost"
        size="sm"
        aria-label={`${MODEL_UI.pick}: ${name}`}
        title={MODEL_UI.next}
        onClick={() => popup.open || load()}
      >
        {name}
        {busy ? <Spinner /> : <ChevronDownIcon size={14} />}
      </Button>
      <Menu popup={popup} label={MODEL_UI.pick} className="popover-above w-64">
        {entry(null, MODEL_UI.default, MODEL_UI.defaultNote)}
        {models?.map(({ id, name }) => entry(id, name))}
        {!models?.length && (
          <p className="px-2.5 py-1.5 text-muted-foreground">{models ? MODEL_UI.none : MODEL_UI.checking}</p>
        )}
      </Menu>
    </>
  )
}
