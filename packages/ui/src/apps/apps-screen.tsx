import { LoadingState, ScrollArea, surfaceClass } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { AppCard } from './app-card'
import { APPS_UI } from './texts'
import { useApps } from './use-apps'

/** The built-in apps. Only at the PC itself are they installed, removed and set up. */
export const AppsScreen = ({ client, shell }: ScreenProps<'apps'>) => {
  const apps = useApps(client)
  const remote = shell === undefined
  return (
    <div className={surfaceClass('flex min-w-0 flex-1 overflow-hidden')}>
      <ScrollArea label={APPS_UI.title} className="min-w-0 flex-1 [scrollbar-gutter:stable]">
        <div className="mx-auto flex max-w-192 flex-col gap-5 p-6 md:pt-10">
          <header>
            <h1 className="text-xl font-semibold">{APPS_UI.title}</h1>
            <p className="mt-1 text-sm text-muted-foreground">{APPS_UI.lead}</p>
          </header>
          {typeof apps === 'object' ? (
            <>
              <ul className="flex flex-col gap-2">
                {apps.map((app) => (
                  <AppCard key={app.id} app={app} client={client} remote={remote} />
                ))}
              </ul>
              <p className="text-xs text-muted-foreground">{remote ? APPS_UI.remoteOnly : APPS_UI.applies}</p>
            </>
          ) : (
            <LoadingState>{APPS_UI.loading}</LoadingState>
          )}
        </div>
      </ScrollArea>
    </div>
  )
}
