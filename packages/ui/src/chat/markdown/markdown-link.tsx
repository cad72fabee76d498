import { type ComponentProps, type MouseEvent, useContext } from 'react'
import { isWebLink } from './addresses'
import { headingOf } from './heading-of'
import { OpenLinkContext } from './open-link'

/** A link of a message. If its target is not allowed, only its text is shown. */
export const MarkdownLink = ({ href, children, ...rest }: ComponentProps<'a'>) => {
  const openLink = useContext(OpenLinkContext)
  if (!href) return children
  if (href.startsWith('#')) {
    const scrollToHeading = (event: MouseEvent) => {
      const heading = headingOf(event.currentTarget, href)
      // The browser itself scrolls to a footnote, by the id of its element.
      if (!heading || event.defaultPrevented) return
      event.preventDefault()
      heading.scrollIntoView()
    }
    return (
      <a {...rest} href={href} onClick={scrollToHeading}>
        {children}
      </a>
    )
  }
  const handleClick = (event: MouseEvent) => {
    if (event.defaultPrevented) return // a picture in the link has handled the click
    const plain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey
    if (plain && isWebLink(href) && openLink?.(href)) event.preventDefault()
  }
  return (
    <a {...rest} href={href} target="_blank" rel="noreferrer" onClick={handleClick}>
      {children}
    </a>
  )
}
