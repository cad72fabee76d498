import { fields, type SiteEmbed } from '@pelmoria/contract'
import { useRef } from 'react'
import { useFrameMessages } from '../../chat/cards/use-frame-messages'

type Props = {
  site: SiteEmbed
  /** The address of the site sandbox page. */
  src: string
  touchable: boolean
}

/** A live website over its place in a design page. Inside the design's own frame it could not run. */
export const SiteFrame = ({ site, src, touchable }: Props) => {
  const frame = useRef<HTMLIFrameElement>(null)

  useFrameMessages(frame, (data) => {
    const { source, type } = fields(data)
    if (source !== 'pelmoria-site' || type !== 'ready') return
    frame.current?.contentWindow?.postMessage({ type: 'pelmoria-site:open', url: site.url }, '*')
  })

  return (
    <iframe
      ref={frame}
      title={site.url}
      src={src}
      sandbox="allow-scripts allow-same-origin"
      allow=""
      referrerPolicy="no-referrer"
      tabIndex={touchable ? undefined : -1}
      style={{
        position: 'absolute',
        left: site.x,
        top: site.y,
        width: site.w,
        height: site.h,
        border: 0,
        // A frame is transparent only in the colour scheme of its page.
        colorScheme: 'light',
        pointerEvents: touchable ? 'auto' : 'none',
      }}
    />
  )
}
