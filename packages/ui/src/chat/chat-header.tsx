import type { ReactNode } from 'react'
import { classes, tooltip } from '../kit'
import { BackToList } from './back-to-list'

type Props = {
  /** Shown in front of the name. */
  lead?: ReactNode
  title: string
  subtitle?: ReactNode
  centered?: boolean
  onBack?: () => void
  /** Buttons and chips at the end of the name's line. */
  tools?: ReactNode
  /** Shown beside all this, or below it where there is no room. */
  children?: ReactNode
}

const FRAME =
  'relative bg-background/80 backdrop-blur-md after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-5 after:bg-linear-to-b after:from-background/80 after:to-transparent'

/** Names the conversation, with its tools at the end. The messages scroll away below it. */
export const ChatHeader = ({ centered, ...props }: Props) =>
  centered ? <CenteredHeader {...props} /> : <RowHeader {...props} />

const RowHeader = ({ lead, title, subtitle, onBack, tools, children }: Props) => {
  // Only a phone has `onBack`. Its header has buttons in place of the rail, which may need lines of their own.
  const isPhone = onBack !== undefined
  const toolRow = tools && (
    <div
      className={classes(
        'flex flex-wrap items-center gap-1 empty:hidden',
        // In a narrow chat the chips need the place of a disabled button.
        !isPhone && 'shrink-0 @max-md:[&_button:disabled]:hidden',
      )}
    >
      {tools}
    </div>
  )
  return (
    <header className={classes(FRAME, 'flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 px-5 py-3')}>
      <div
        className={classes(
          'flex min-w-0 flex-1 items-center gap-3',
          // Room for the name and all chips, so that `children` keep their place when work begins.
          isPhone ? 'basis-44' : 'basis-100',
        )}
      >
        {onBack && <BackToList onBack={onBack} className="-my-1 -mr-2 -ml-3" />}
        {lead}
        <h1 className="truncate text-lg/8 font-semibold" {...tooltip(title)}>
          {title}
        </h1>
        <div
          className="min-w-0 flex-1 truncate text-xs text-muted-foreground"
          {...tooltip(typeof subtitle === 'string' ? subtitle : undefined)}
        >
          {subtitle}
        </div>
        {!isPhone && toolRow}
      </div>
      {isPhone && toolRow}
      {children}
    </header>
  )
}

const CenteredHeader = ({ title, subtitle, tools }: Props) => (
  <header
    data-centered
    className={classes(FRAME, 'grid grid-cols-[1fr_auto_1fr] items-start gap-x-2 px-2 pt-3 pb-2')}
  >
    <h1 className="col-start-2 rounded-full bg-muted px-4 text-lg/8 font-semibold">{title}</h1>
    <div className="col-span-3 row-start-2 mt-1 min-w-0 text-center text-xs text-muted-foreground">
      {subtitle}
    </div>
    {tools}
  </header>
)
