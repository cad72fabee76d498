import type { ProviderState } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, ChevronDownIcon, Menu, MenuItem, Spinner, usePopup } from '../../kit'
import { UI } from '../../texts'
import { type ControlProps, reasonOf } from '../control-props'

/** Chooses the model of a Gemini conversation, from the next message on. */
export const ModelPicker = (props: ControlProps) => {
  const model = props.view.provider?.model
  return model === undefined ? null : <ModelMenu {...props} current={model} />
}

const ModelMenu = ({ client, view, onProblem, current }: ControlProps & { current: string | null }) => {
  const popup = usePopup('menu')
  /** Null until they are known. */
  const [models, setModels] = useState<NonNullable<ProviderState['models']> | null>(null)
  const { busy, change } = useChange(onProblem, (error) => reasonOf(error, UI.modelFailed))

  const load = () =>
    client.call('providers.status', {}).then(
      ({ providers }) => setModels(providers.find(({ id }) => id === 'gemini')?.models ?? []),
      () => setModels([]),
    )

  const choose = (model: string | null) => {
    if (model === current) popup.close()
    else change(() => client.call('session.setModel', { key: view.key, model }).then(popup.close))
  }

  const name =
    current === null ? UI.modelDefault : (models?.find(({ id }) => id === current)?.name ?? current)
  const entry = (model: string | null, label: string, note?: string) => (
    <MenuItem
      key={model}
      checked={model === current}
      note={note}
      aria-disabled={busy}
      onClick={(event) => {
        event.preventDefault() // The menu closes only when the engine has agreed.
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
        aria-label={`${UI.modelPick}: ${name}`}
        title={UI.modelNext}
        onClick={() => popup.open || load()}
      >
        {name}
        {busy ? <Spinner /> : <ChevronDownIcon size={14} />}
      </Button>
      <Menu popup={popup} label={UI.modelPick} className="popover-above w-64">
        {entry(null, UI.modelDefault, UI.modelDefaultNote)}
        {models?.map(({ id, name }) => entry(id, name))}
        {!models?.length && (
          <p className="px-2.5 py-1.5 text-muted-foreground">{models ? UI.modelNone : UI.aiChecking}</p>
        )}
      </Menu>
    </>
  )
}
