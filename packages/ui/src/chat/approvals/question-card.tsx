import { type FormEvent, useState } from 'react'
import { Button, classes, fieldClass } from '../../kit'
import { cardPlaceOf, useKeptState } from '../../unsaved'
import { CardFrame } from './card-frame'
import type { CardProps } from './card-props'
import { type Answer, answersOf, pick, type Question, questionsOf } from './questions'
import { APPROVAL_COPY } from './texts'

/** An agent's questions, each with options and a field for another answer. */
export const QuestionCard = ({ approval, onDecide }: CardProps) => {
  const [questions] = useState(() => questionsOf(approval.input))
  const [answers, setAnswers] = useKeptState<Answer[]>(cardPlaceOf(approval.id), () =>
    questions.map(() => ({ picked: [], typed: '' })),
  )
  const complete = answersOf(questions, answers)
  const send = (event: FormEvent) => {
    event.preventDefault()
    onDecide('edit', { ...(approval.input as object), answers: complete })
  }
  return (
    <CardFrame label={APPROVAL_COPY.questionCard(approval.summary)}>
      <form onSubmit={send} className="contents">
        {questions.map((question, place) => (
          <QuestionFields
            // biome-ignore lint/suspicious/noArrayIndexKey: the questions never change, and two may read the same
            key={place}
            question={question}
            answer={answers[place] ?? { picked: [], typed: '' }}
            onAnswer={(answer) => setAnswers(answers.with(place, answer))}
          />
        ))}
        <div className="flex gap-2">
          <Button type="submit" variant="primary" size="lg" disabled={!complete}>
            {APPROVAL_COPY.questionSend}
          </Button>
          <Button size="lg" onClick={() => onDecide('decline')}>
            {APPROVAL_COPY.questionSkip}
          </Button>
        </div>
      </form>
    </CardFrame>
  )
}

type FieldsProps = { question: Question; answer: Answer; onAnswer: (answer: Answer) => void }

const QuestionFields = ({ question, answer, onAnswer }: FieldsProps) => (
  <fieldset className="flex flex-col gap-2 not-first:mt-2">
    <legend className="mb-2">
      {question.header && (
        <span className="block text-xs font-medium text-muted-foreground">{question.header}</span>
      )}
      <span className="text-lg font-semibold">{question.question}</span>
      {question.multiSelect && (
        <span className="block text-xs text-muted-foreground">{APPROVAL_COPY.questionMany}</span>
      )}
    </legend>
    {question.options.map(({ label, description, preview }, place) => {
      const picked = answer.picked.includes(label)
      return (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the options never change, and two may read the same
          key={place}
          type="button"
          aria-pressed={picked}
          data-takes-keys
          onClick={() => onAnswer(pick(question, answer, label))}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !picked || question.multiSelect) return
            event.preventDefault() // Enter after a choice means to send it, not to undo it.
            if (!event.repeat) event.currentTarget.form?.querySelector<HTMLElement>('[type=submit]')?.click()
          }}
          className={classes(
            'rounded-xl border px-3.5 py-2 text-left transition-colors',
            picked ? 'border-accent-text bg-accent-soft' : 'border-border hover:bg-muted',
          )}
        >
          <span className="block text-sm font-medium">{label}</span>
          {description && <span className="block text-xs text-muted-foreground">{description}</span>}
          {preview && (
            <span className="mt-1.5 block font-mono text-xs wrap-anywhere whitespace-pre-wrap">
              {preview}
            </span>
          )}
        </button>
      )
    })}
    <input
      value={answer.typed}
      placeholder={APPROVAL_COPY.questionOther}
      aria-label={APPROVAL_COPY.questionOtherOf(question.question)}
      onChange={(event) => onAnswer({ ...answer, typed: event.target.value })}
      className={fieldClass()}
    />
  </fieldset>
)
