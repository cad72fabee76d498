import { memo, type ReactNode } from 'react'
import { CodeBlock, Disclosure, ScrollArea } from '../../kit'
import { fileChange } from './file-change'
import { mailBody, plainInput, pretty, teamMessage } from './input-views'
import { APPROVAL_COPY } from './texts'
import { TEAM_MESSAGE } from './tool-words'

/** On a phone there is little room above the message box. A low box keeps the top of the card visible. */
const BOX_HEIGHT = 'max-h-80 in-data-phone:max-h-[25dvh]'

/** The arguments of a tool call: the command, the file or the message in it, or else the raw input, folded. */
export const CallDetail = ({ tool, input }: { tool: string; input: unknown }) => {
  const message = tool === TEAM_MESSAGE ? teamMessage(input) : null
  if (message) {
    return <CaptionedBox caption={APPROVAL_COPY.messageTo(message.to)}>{message.message}</CaptionedBox>
  }
  const plain = plainInput(tool, input)
  if (!plain) {
    const mail = mailBody(tool, input)
    return (
      <>
        {mail && <CaptionedBox caption={APPROVAL_COPY.mailBody}>{mail}</CaptionedBox>}
        <Fold>
          <WholeInput input={input} />
        </Fold>
      </>
    )
  }
  const change = fileChange(tool, input)
  return (
    <>
      <ScrollArea label={plain.caption} className={`${BOX_HEIGHT} rounded-xl`}>
        <CodeBlock caption={plain.caption} code={plain.text} />
      </ScrollArea>
      {change.length > 0 && (
        <Fold>
          {change.map(({ caption, text }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and texts may read the same
            <CodeBlock key={index} caption={caption} code={text} />
          ))}
        </Fold>
      )}
    </>
  )
}

export const CaptionedBox = ({ caption, children }: { caption?: string; children: string }) => (
  <div className="rounded-xl bg-ground px-3.5 py-2.5">
    {caption && <div className="mb-1 text-xs font-medium text-muted-foreground">{caption}</div>}
    <ScrollArea
      label={caption ?? APPROVAL_COPY.request}
      className={`${BOX_HEIGHT} wrap-anywhere whitespace-pre-wrap`}
    >
      {children}
    </ScrollArea>
  </div>
)

const Fold = ({ children }: { children: ReactNode }) => (
  <Disclosure label={APPROVAL_COPY.inputShow} openLabel={APPROVAL_COPY.inputHide}>
    <ScrollArea label={APPROVAL_COPY.inputShow} className="mt-2 flex max-h-80 flex-col gap-2 rounded-xl">
      {children}
    </ScrollArea>
  </Disclosure>
)

/** Rendered only when it is unfolded, and only once, since inputs can be long. */
const WholeInput = memo(({ input }: { input: unknown }) => <CodeBlock code={pretty(input) ?? ''} />)
