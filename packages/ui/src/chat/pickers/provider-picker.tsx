import { PROVIDER_IDS, type ProviderId, type ProviderState } from '@pelmoria/contract'
import type { MouseEvent } from 'react'
import { Button, ChevronDownIcon, Hint, Menu, MenuItem, Spinner, usePopup } from '../../kit'
import type { ControlProps } from '../control-props'
import { GeminiKeyForm } from './gemini-key-form'
import { PROVIDER_UI } from './texts'
import { useProviderChoice } from './use-provider-choice'

type Props = ControlProps & {
  /** The page runs in the application on this PC. A key can be entered only there. */
  atPc: boolean
}

/** Names the conversation's AI, and lets the person choose another one until the conversation has begun. */
export const ProviderPicker = (props: Props) => {
  const { provider } = props.view
  if (!provider) return null
  const name = PROVIDER_UI.names[provider.id]
  if (!provider.locked) return <ProviderMenu {...props} current={provider.id} />
  return (
    <Hint text={PROVIDER_UI.locked(name)} className="px-2.5 text-xs font-medium text-muted-foreground">
      {name}
    </Hint>
  )
}

const ProviderMenu = ({ atPc, current, ...props }: Props & { current: ProviderId }) => {
  const popup = usePopup('menu')
  const choice = useProviderChoice(props, popup.close)
  const { status, busy } = choice
  const states = Array.isArray(status) ? status : []
  const name = PROVIDER_UI.names[current]
  return (
    <>
      <Button
        {...popup.button}
        variant="ghost"
        size="sm"
        aria-label={`${PROVIDER_UI.pick}: ${name}`}
        title={PROVIDER_UI.pick}
        // If an AI cannot be chosen, check it anew: the person may have followed the menu's advice, such as installing
        // a program.
        onClick={() => popup.open || choice.loadStatus(!states.every(mayBeChosen))}
      >
        {name}
        {busy ? <Spinner /> : <ChevronDownIcon size={14} />}
      </Button>
      <Menu popup={popup} label={PROVIDER_UI.pick} className="popover-above w-96">
        {PROVIDER_IDS.map((id) => {
          const state = states.find((one) => one.id === id)
          const selectable = !busy && mayBeChosen(state)
          return (
            <div key={id}>
              <MenuItem
                checked={id === current}
                note={noteOf(state)}
                aria-disabled={!selectable}
                onClick={keepMenuOpen(() => selectable && choice.choose(id))}
              >
                {PROVIDER_UI.names[id]}
              </MenuItem>
              {atPc && id === 'gemini' && state?.state === 'login' && state.apiKey === 'available' && (
                <div className="flex flex-col items-start gap-2 px-2.5 pb-2">
                  <Button
                    size="sm"
                    role="menuitem"
                    title={PROVIDER_UI.useKeyBilled}
                    aria-disabled={busy}
                    onClick={keepMenuOpen(() => busy || choice.signInToGemini())}
                  >
                    {PROVIDER_UI.useKey}
                  </Button>
                  {choice.asksKey && <GeminiKeyForm busy={busy} onSave={choice.signInToGemini} />}
                </div>
              )}
            </div>
          )
        })}
        {status === 'checking' && (
          <p className="px-2.5 py-1.5 text-muted-foreground">{PROVIDER_UI.checking}</p>
        )}
        {status === 'failed' && (
          <MenuItem note={PROVIDER_UI.statusFailed} onClick={keepMenuOpen(choice.loadStatus)}>
            {PROVIDER_UI.retry}
          </MenuItem>
        )}
      </Menu>
    </>
  )
}

/** If the state of an AI is unknown, the engine decides. */
const mayBeChosen = (state?: ProviderState) => !state || state.state === 'ready' || state.state === 'unknown'

const noteOf = (state?: ProviderState) =>
  state?.note ?? (state?.state === 'unknown' && PROVIDER_UI.unknownNote)

/** The menu closes only after the engine has accepted the choice. */
const keepMenuOpen = (act: () => void) => (event: MouseEvent) => {
  event.preventDefault()
  act()
}
