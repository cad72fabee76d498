import { Button } from '../../kit'
import { TOUCH_COPY as COPY } from './texts'

type Props = {
  /** `text`: the element holds only text. */
  picked: { tag: string; text: boolean } | undefined
  typing: boolean
  busy: boolean
  onEditText: () => void
}

/** Shows below the stage what the person can do next by touch. Its height is fixed, so that the slide does not move. */
export const TouchBand = ({ picked, typing, busy, onEditText }: Props) => (
  <div className="flex h-14 shrink-0 items-center justify-between gap-3 border-t border-border px-4 text-sm">
    {picked && !typing ? (
      <>
        <p className="min-w-0">
          {COPY.picked(picked.tag)}
          <span className="block text-xs text-muted-foreground">
            {picked.text ? COPY.layoutPc : COPY.notText}
          </span>
        </p>
        <Button
          variant="primary"
          title={picked.text ? COPY.editTextHint : COPY.notText}
          disabled={!picked.text || busy}
          onClick={onEditText}
        >
          {COPY.editText}
        </Button>
      </>
    ) : (
      <p className="text-muted-foreground">{typing ? COPY.typing : COPY.pickFirst}</p>
    )}
  </div>
)
