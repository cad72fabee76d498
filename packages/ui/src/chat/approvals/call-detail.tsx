import { memo } from 'react'
import { classes, Disclosure } from '../../kit'
import { plainInput, pretty, teamMessage } from './input-views'
import { APPROVAL_COPY } from './texts'
import { TEAM_MESSAGE } from './tool-words'

/** What the tool was called with: in plain words where they exist, else as it is, folded away. */
export const CallDetail = ({ tool, input }: { tool: string; input: unknown }) => {
  const message = tool === TEAM_MESSAGE ? teamMessage(input) : null
  if (message) {
    return (
      <CaptionedBox caption={APPROVAL_COPY.messageTo(message.to)} className="text-base">
        {message.message}
      </CaptionedBox>
    )
  }
  const plain = plainInput(tool, input)
  if (plain) {
    return (
      <CaptionedBox caption={plain.caption} className="font-mono text-sm">
        {plain.text}
      </CaptionedBox>
    )
  }
  return (
    <Disclosure label={APPROVAL_COPY.inputShow} openLabel={APPROVAL_COPY.inputHide}>
      <WholeInput input={input} />
    </Disclosure>
  )
}

type BoxProps = { caption?: string; className?: string; children: string }

export const CaptionedBox = ({ caption, className, children }: BoxProps) => (
  <div className="rounded-xl bg-ground px-3.5 py-2.5">
    {caption && <div className="mb-1 text-xs font-medium text-muted-foreground">{caption}</div>}
    <div className={classes('max-h-80 overflow-y-auto wrap-anywhere whitespace-pre-wrap', className)}>
      {children}
    </div>
  </div>
)

/** Written out only when looked at, and once, since inputs can be long. */
const WholeInput = memo(({ input }: { input: unknown }) => (
  <div className="pt-2">
    <CaptionedBox className="font-mono text-xs">{pretty(input)}</CaptionedBox>
  </div>
))
