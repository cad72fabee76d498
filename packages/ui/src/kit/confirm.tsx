import { Button } from './button'
import { Dialog } from './dialog'
import { KIT_TEXTS } from './texts'

/** Something that is done only once the person has agreed. */
export interface Question {
  text: string
  /** What follows from it. */
  detail?: string
  /** The button that agrees. */
  answer: string
  run: () => void
}

export const Confirm = ({ question, onClose }: { question: Question; onClose: () => void }) => (
  <Dialog label={question.text} onClose={onClose}>
    <p className={question.detail && 'font-semibold'}>{question.text}</p>
    {question.detail && <p className="mt-1 text-sm text-muted-foreground">{question.detail}</p>}
    <div className="mt-5 flex justify-end gap-2">
      <Button onClick={onClose}>{KIT_TEXTS.cancel}</Button>
      <Button
        variant="danger"
        onClick={() => {
          onClose()
          question.run()
        }}
      >
        {question.answer}
      </Button>
    </div>
  </Dialog>
)
