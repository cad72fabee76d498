import { Button } from './button'
import { Dialog } from './dialog'
import { KIT_TEXTS } from './texts'

/** Something that is done only once the person has agreed. */
export interface Question {
  /** What follows from it may stand behind the question, or in `detail`. */
  text: string
  detail?: string
  /** The button that agrees. */
  answer: string
  run: () => void
}

export const Confirm = ({ question, onClose }: { question: Question; onClose: () => void }) => {
  const { text, answer, run } = question
  // A name in the question may hold a question mark of its own.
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
