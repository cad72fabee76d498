import { Disclosure } from '../../kit'
import { PICKED_COPY, splitPicked } from '../../picked'

/** The person's text, with the details of the picked elements folded below it. */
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
