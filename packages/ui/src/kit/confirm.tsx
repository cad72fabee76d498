import { Button } from './button'
import { Dialog } from './dialog'
import { KIT_TEXTS } from './texts'

/** An action that runs only after the person has confirmed it. */
export interface Question {
  /** The consequences may follow the question here, or stand in `detail`. */
  text: string
  detail?: string
  /** Label of the confirming button. */
  answer: string
  run: () => void
}

export const Confirm = ({ question, onClose }: { question: Question; onClose: () => void }) => {
  const { text, answer, run } = question
  // Split at the last question mark, since a name in the question may contain one.
  const [, asked = text, detail = question.detail] = /^(.*\?) ([^?]+)$/s.exec(text) ?? []
  return (
    <Dialog label={text} onClose={onClose}>
      <p className="text-lg font-semibold">{asked}</p>
      {detail && <p className="mt-1 text-sm text-muted-foreground">{detail}</p>}
      <div className="mt-5 flex justify-end gap-2">
        <Button onClick={onClose}>{KIT_TEXTS.cancel}</Button>
        <Button
          variant="danger"
          onClick={() => {
            onClose()
            run()
          }}
        >
          {answer}
        </Button>
      </div>
    </Dialog>
  )
}
