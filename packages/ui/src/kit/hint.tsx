import type { ComponentProps } from 'react'
import { tooltip } from './tooltip'

/** Text or an icon without an action. It can take the focus, so that the keyboard can show its tooltip too. */
export const Hint = ({ text, ...rest }: ComponentProps<'span'> & { text: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the tooltip
  <span {...rest} {...tooltip(text)} tabIndex={0} />
)
