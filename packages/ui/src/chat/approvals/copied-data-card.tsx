import { Button } from '../../kit'
import { CardFrame } from './card-frame'
import type { CardProps } from './card-props'
import { APPROVAL_COPY } from './texts'

/** Asks whether this PC continues the unattended work of the PC from which its data were copied. */
export const CopiedDataCard = ({ approval, onDecide }: CardProps) => {
  const [question = '', ...paragraphs] = approval.summary.split('\n')
  return (
    <CardFrame label={APPROVAL_COPY.questionCard(question)}>
      <h3 className="text-lg font-semibold">{question}</h3>
      {paragraphs.map((paragraph) => (
        <p key={paragraph} className="text-sm text-muted-foreground">
          {paragraph}
        </p>
      ))}
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" size="lg" onClick={() => onDecide('approve')}>
          {APPROVAL_COPY.copiedDataYes}
        </Button>
        <Button variant="outline" size="lg" onClick={() => onDecide('decline')}>
          {APPROVAL_COPY.copiedDataNo}
        </Button>
      </div>
    </CardFrame>
  )
}
