import { PROVIDER_IDS, type ProviderId, type ProviderState } from '@pelmoria/contract'
import type { MouseEvent } from 'react'
import { Button, ChevronDownIcon, Menu, MenuItem, Spinner, usePopup } from '../../kit'
import { UI } from '../../texts'
import type { ControlProps } from '../control-props'
import { GeminiKeyForm } from './gemini-key-form'
import { useProviderChoice } from './use-provider-choice'

type Props = ControlProps & {
  /** Keys are given only at the PC itself. */
  atPc: boolean
}

/** Names the conversation's AI, and lets the person choose another one until the conversation has begun. */
export const ProviderPicker = (props: Props) => {
  const { provider } = props.view
  if (!provider) return null
  const name = UI.aiNames[provider.id]
  if (!provider.locked) return <ProviderMenu {...props} current={provider.id} />
  return (
    <span title={UI.aiLocked(name)} className="px-2.5 text-xs font-medium text-muted-foreground">
      {name}
    </span>
  )
}

const ProviderMenu = ({ atPc, current, ...props }: Props & { current: ProviderId }) => {
  const popup = usePopup('menu')
  const choice = useProviderChoice(props, popup.close)
  const { status, busy } = choice
  const states = Array.isArray(status) ? status : []
  const name = UI.aiNames[current]
  return (
    <>
      <Button
        {...popup.button}
        variant="ghost"
        size="sm"
        aria-label={`${UI.aiPick}: ${name}`}
        title={UI.aiPick}
        onClick={() => popup.open || choice.check()}
      >
        {name}
        {busy ? <Spinner /> : <ChevronDownIcon size={14} />}
      </Button>
      <Menu popup={popup} label={UI.aiPick} className="popover-above w-96">
        {PROVIDER_IDS.map((id) => {
          const state = states.find((one) => one.id === id)
          const selectable = !busy && mayBeChosen(state)
          return (
            <div key={id}>
              <MenuItem
                checked={id === current}
                note={noteOf(state)}
                aria-disabled={!selectable}
                onClick={staysOpen(() => selectable && choice.choose(id))}
              >
                {UI.aiNames[id]}
              </MenuItem>
              {atPc && id === 'gemini' && state?.state === 'login' && state.apiKey === 'available' && (
                <div className="flex flex-col items-start gap-2 px-2.5 pb-2">
                  <Button
                    size="sm"
                    role="menuitem"
                    title={UI.geminiUseKeyBilled}
                    aria-disabled={busy}
                    onClick={staysOpen(() => busy || choice.signInToGemini())}
                  >
                    {UI.geminiUseKey}
                  </Button>
                  {choice.asksKey && <GeminiKeyForm busy={busy} onSave={choice.signInToGemini} />}
                </div>
              )}
            </div>
          )
        })}
        {status === 'checking' && <p className="px-2.5 py-1.5 text-muted-foreground">{UI.aiChecking}</p>}
        {status === 'failed' && (
          <MenuItem note={UI.aiStatusFailed} onClick={staysOpen(choice.check)}>
            {UI.aiRetry}
          </MenuItem>
        )}
      </Menu>
    </>
  )
}

/** While nothing is known of an AI, the engine decides. */
const mayBeChosen = (state?: ProviderState) => !state || state.state === 'ready' || state.state === 'unknown'

const noteOf = (state?: ProviderState) => state?.note ?? (state?.state === 'unknown' && UI.aiUnknown)

/** The menu closes only when the engine has agreed. */
const staysOpen = (act: () => void) => (event: MouseEvent) => {
  event.preventDefault()
  act()
}
