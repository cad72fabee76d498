import { Button } from '../kit'
import { logGuide } from './guide-log'
import { markGuideSeen, useGuide } from './guide-state'
import { guideText, type StartCard } from './texts'

const START_CARDS: readonly StartCard[] = ['plan', 'deck', 'webpage', 'study']

/** Suggestions for a first conversation. A click passes the suggested request to `onPick`. */
export const StartCards = ({ onPick }: { onPick: (prompt: string) => void }) => {
  const due = useGuide('start')
  if (!due) return null
  const { title, lead, close, cards } = guideText().start
  return (
    <section data-guide="start-cards" aria-labelledby="start-cards-title" className="flex flex-col gap-3">
      <header className="flex items-start justify-between gap-3">
        <div>
          <h2 id="start-cards-title" className="text-lg font-semibold">
            {title}
          </h2>
          <p className="text-sm text-muted-foreground">{lead}</p>
        </div>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            logGuide({ guide: 'start', id: 'close', action: 'skipped' })
            markGuideSeen('start')
          }}
        >
          {close}
        </Button>
      </header>
      <div className="grid gap-2 @min-[34rem]:grid-cols-2">
        {START_CARDS.map((id) => (
          <button
            key={id}
            type="button"
            data-card={id}
            onClick={() => {
              logGuide({ guide: 'start', id, action: 'try' })
              markGuideSeen('start')
              onPick(cards[id].prompt)
            }}
            className="rounded-xl border p-4 text-left transition-colors hover:bg-muted"
          >
            <span className="block font-semibold">{cards[id].title}</span>
            <span className="mt-1 block text-sm text-muted-foreground">{cards[id].body}</span>
          </button>
        ))}
      </div>
    </section>
  )
}
