import { Button, CheckIcon, IconButton, PointerIcon } from '../kit'
import { Band } from './band'
import { BROWSER_COPY } from './texts'
import type { PickStage } from './use-pick'

interface Props {
  stage: PickStage
  toggle(): void
}

export const PickButton = ({ stage, toggle, disabled }: Props & { disabled: boolean }) => (
  <IconButton
    label={BROWSER_COPY.pick}
    aria-pressed={stage === 'picking'}
    disabled={disabled}
    onClick={toggle}
  >
    <PointerIcon size={16} />
  </IconButton>
)

export const PickBand = ({ stage, toggle }: Props) => (
  <>
    {stage === 'picking' && (
      <Band>
        <span className="flex-1">{BROWSER_COPY.picking}</span>
        <Button variant="ghost" onClick={toggle}>
          {BROWSER_COPY.cancel}
        </Button>
      </Band>
    )}
    {stage === 'picked' && (
      <Band>
        <CheckIcon size={14} className="shrink-0 text-success" />
        {BROWSER_COPY.picked}
      </Band>
    )}
  </>
)
