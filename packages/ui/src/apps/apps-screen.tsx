/*
 * Lists the apps as cards once the engine has sent them, and passes each card the client for its
 * own calls. New lists arrive through `useApps` and render the cards again.
 */
import { ColumnPage, LoadingState, PageHead } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { AppCard } from './app-card'
import { APPS_UI } from './texts'
import { useApps } from './use-apps'

/** The built-in apps. They can be installed, removed and set up only at the PC itself. */
export const AppsScreen = ({ client, shell }: ScreenProps<'apps'>) => {
  // Undefined and "old" are not objects, so both lead to the loading text below.
  const apps = useApps(client)
  // A missing `shell` counts as remote use.
  const remote = shell === undefined
  return (
    <ColumnPage label={APPS_UI.title}>
      <PageHead title={APPS_UI.title} lead={APPS_UI.lead} />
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
    </ColumnPage>
  )
}
