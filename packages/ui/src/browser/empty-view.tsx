import type { EngineClient } from '@pelmoria/contract'
import { type ReactNode, useState } from 'react'
import { Button, GlobeIcon } from '../kit'
import { BROWSER_COPY } from './texts'

interface Props {
  client: EngineClient
  onNavigate(address: string): void
  /** More buttons below the text, such as the one for another application's window. */
  children?: ReactNode
}

/** The content of a blank tab. */
export const EmptyView = ({ client, onNavigate, children }: Props) => {
  const [servers, setServers] = useState<string[] | 'looking'>()
  const detect = () => {
    setServers('looking')
    client.call('dev.servers', {}).then(
      ({ urls }) => setServers(urls),
      () => setServers([]),
    )
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe gap-2 overflow-y-auto p-6 text-center text-sm text-muted-foreground *:shrink-0">
      <GlobeIcon size={28} />
      <h3 className="font-semibold text-foreground">{BROWSER_COPY.emptyTitle}</h3>
      <p className="max-w-80 break-keep">{BROWSER_COPY.emptyBody}</p>
      {children}
      <p className="mt-4 flex flex-wrap items-center justify-center gap-2">
        {BROWSER_COPY.preview}
        <Button loading={servers === 'looking' && BROWSER_COPY.detecting} onClick={detect}>
          {BROWSER_COPY.detect}
        </Button>
      </p>
      {Array.isArray(servers) && (
        <div role="status" className="flex flex-wrap justify-center gap-2">
          {servers.length === 0 && BROWSER_COPY.noServer}
          {servers.map((url) => (
            <Button key={url} onClick={() => onNavigate(url)}>
              {url.replace('http://', '')}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
