import { memo, startTransition, useEffect, useState } from 'react'
import { useApps } from '../apps'
import { ScrollArea } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { SECTIONS } from './sections'
import { SettingsMenu } from './settings-menu'
import type { SectionProps, SettingsSection } from './settings-section'
import { SETTINGS_COPY } from './texts'
import { useJump } from './use-jump'

/** The number of cards drawn at once: about as many as fit into a window. */
const DRAWN_FIRST = 4

const Card = memo(({ section: { body: Body }, ...props }: SectionProps & { section: SettingsSection }) => (
  <Body {...props} />
))

/**
 * Draws the first cards at once, and the others one by one. React finishes a transition before it renders the engine's
 * answers, so a single transition for all the others would delay the content of the first cards.
 */
const Cards = ({ sections, ...props }: SectionProps & { sections: readonly SettingsSection[] }) => {
  const [drawn, setDrawn] = useState(DRAWN_FIRST)
  useEffect(() => {
    if (drawn < sections.length) startTransition(() => setDrawn(drawn + 1))
  }, [drawn, sections.length])
  return sections.slice(0, drawn).map((section) => <Card key={section.id} section={section} {...props} />)
}

/** All settings of this PC, in one column of cards. The screen covers the sidebar too. */
export const SettingsScreen = ({ client, shell, onRoute, onChat, projects }: ScreenProps<'settings'>) => {
  const apps = useApps(client)
  const sections = SECTIONS.filter(({ isShown: shown }) => shown?.({ shell, apps }) ?? true)
  const { column, jump } = useJump()
  return (
    <div className="flex min-w-0 flex-1 gap-2 max-md:flex-col">
      <SettingsMenu sections={sections} onJump={jump} onBack={onChat} />
      <ScrollArea
        label={SETTINGS_COPY.title}
        className="-my-2 min-h-0 min-w-0 flex-1 py-2 max-md:mt-0 max-md:pt-0 [scrollbar-gutter:stable]"
      >
        <div ref={column} className="mx-auto flex max-w-180 flex-col gap-2">
          <Cards sections={sections} client={client} shell={shell} onRoute={onRoute} projects={projects} />
        </div>
      </ScrollArea>
    </div>
  )
}
