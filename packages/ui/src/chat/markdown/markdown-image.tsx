import { useContext } from 'react'
import { ZoomableImage } from '../../attachments'
import { isWebLink, safeUrl } from './addresses'
import { MarkdownLink } from './markdown-link'
import { UntrustedContext } from './room-text'

/** A picture of a message. One on the web or in other people's text becomes a link: the page loads neither. */
export const MarkdownImage = ({ src, alt = '' }: { src?: string; alt?: string }) => {
  const untrusted = useContext(UntrustedContext)
  if (!src) return alt
  if (untrusted || isWebLink(src))
    return <MarkdownLink href={safeUrl(src, 'href')}>{alt || src}</MarkdownLink>
  return <ZoomableImage src={src} alt={alt} />
}
