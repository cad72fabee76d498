import { Disclosure } from '../../kit'
import { PICKED_COPY, splitPicked } from '../../picked'

/** The person's words, with what was written about picked elements folded below them. */
export const UserText = ({ text }: { text: string }) => {
  const { body, picked, count } = splitPicked(text)
  return (
    <div className="rounded-2xl bg-muted px-4 py-2.5 leading-relaxed wrap-anywhere whitespace-pre-wrap">
      {body}
      {picked !== null && (
        <Disclosure label={PICKED_COPY.sent(count)}>
          <p className="text-xs text-muted-foreground">{picked.trim()}</p>
        </Disclosure>
      )}
    </div>
  )
}
