import { useDeferredValue } from 'react'
import { useApps } from '../apps'
import { ScrollArea } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { SECTIONS } from './sections'
import { SettingsMenu } from './settings-menu'
import { SETTINGS_COPY } from './texts'
import { useJump } from './use-jump'

/** About as many as fit into a window. The others follow, so that they do not delay these. */
const DRAWN_FIRST = 4

/** All settings of this PC, in one column of cards. The screen covers the sidebar too. */
export const SettingsScreen = ({ client, shell, onRoute, projects }: ScreenProps<'settings'>) => {
  const apps = useApps(client)
  const sections = SECTIONS.filter(({ shown }) => shown?.({ shell, apps }) ?? true)
  const drawn = useDeferredValue(sections.length, DRAWN_FIRST)
  const { column, jump } = useJump()
  return (
    <div className="flex min-w-0 flex-1 gap-2 max-md:flex-col">
      <SettingsMenu sections={sections} onJump={jump} onBack={() => onRoute({ kind: 'zun' })} />
      <ScrollArea
        label={SETTINGS_COPY.title}
        className="-my-2 min-h-0 min-w-0 flex-1 py-2 max-md:mt-0 max-md:pt-0 [scrollbar-gutter:stable]"
      >
        <div ref={column} className="mx-auto flex max-w-180 flex-col gap-2">
          {sections.slice(0, drawn).map(({ id, body: Body }) => (
            <Body key={id} client={client} shell={shell} onRoute={onRoute} projects={projects} />
          ))}
        </div>
      </ScrollArea>
    </div>
  )
}
