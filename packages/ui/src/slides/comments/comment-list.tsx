import type { DesignFrame } from '@pelmoria/contract'
import type { Ref } from 'react'
import { Button, IconButton, MessageIcon, TrashIcon, tooltip } from '../../kit'
import { COMMENT_COPY, commentPrompt } from './texts'

interface Props {
  deck: string
  slides: readonly DesignFrame[]
  /** The number of comments in the whole deck, including slides that have not been read. */
  total: number
  busy: boolean
  ref: Ref<HTMLDivElement>
  onClose(): void
  onGo(name: string, id: string): void
  onRemove(slide: DesignFrame, id: string): void
  onAsk?(text: string): void
}

/** The comments of the loaded slides, by slide. */
export const CommentList = ({ deck, slides, total, busy, ref, onClose, onGo, onRemove, onAsk }: Props) => (
  <div
    ref={ref}
    role="dialog"
    aria-label={COMMENT_COPY.list}
    className="absolute top-1 right-2 z-30 flex max-h-[min(420px,80%)] w-80 max-w-[calc(100%-16px)] flex-col rounded-xl border bg-background text-sm shadow-float"
  >
    <header className="flex shrink-0 items-center justify-between py-2 pr-2 pl-3">
      <h3 className="font-semibold">{COMMENT_COPY.count(total)}</h3>
      <Button size="sm" variant="ghost" onClick={onClose}>
        {COMMENT_COPY.close}
      </Button>
    </header>
    {total === 0 && <p className="px-3 pb-2 text-muted-foreground">{COMMENT_COPY.empty}</p>}
    <div className="min-h-0 overflow-y-auto px-1 pb-1">
      {slides.map((slide, place) => {
        const label = COMMENT_COPY.slide(place + 1)
        return (
          slide.comments.length > 0 && (
            <section key={slide.name} aria-label={label}>
              <h4 className="px-2 py-1 text-xs text-muted-foreground">{label}</h4>
              {slide.comments.map(({ id, text }, index) => (
                <div key={id} className="flex items-start gap-1 pr-1">
                  <button
                    type="button"
                    {...tooltip(text)}
                    onClick={() => onGo(slide.name, id)}
                    className="flex min-w-0 flex-1 gap-2 rounded-lg px-2 py-1.5 text-start -outline-offset-2 hover:bg-muted"
                  >
                    <span className="grid size-5 shrink-0 place-items-center rounded-full bg-accent text-xs font-semibold text-primary-foreground">
                      {index + 1}
                    </span>
                    <span className="line-clamp-2">{text}</span>
                  </button>
                  <IconButton
                    size="sm"
                    label={`${label} ${COMMENT_COPY.removeOne(index + 1)}`}
                    title={COMMENT_COPY.remove}
                    disabled={busy}
                    onClick={() => onRemove(slide, id)}
                    className="mt-0.5"
                  >
                    <TrashIcon size={14} />
                  </IconButton>
                </div>
              ))}
            </section>
          )
        )
      })}
    </div>
    {onAsk && total > 0 && (
      <div className="shrink-0 border-t p-2">
        <Button
          variant="primary"
          title={COMMENT_COPY.askHint}
          onClick={() => onAsk(commentPrompt(deck, total))}
          className="w-full"
        >
          {COMMENT_COPY.ask}
        </Button>
      </div>
    )}
  </div>
)

type CountProps = { count: number; open: boolean; onToggle(): void }

export const CommentCount = ({ count, open, onToggle }: CountProps) => (
  <Button
    size="sm"
    variant="ghost"
    title={COMMENT_COPY.countHint}
    aria-pressed={open}
    aria-haspopup="dialog"
    data-comment-toggle
    onClick={onToggle}
  >
    <MessageIcon size={14} />
    {COMMENT_COPY.count(count)}
  </Button>
)
