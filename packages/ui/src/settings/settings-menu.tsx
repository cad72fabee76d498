/*
 * Draws the navigation of the settings: a way back to the chat and one entry for each section that
 * has a `link`. A click doesn't follow the anchor but hands the section's id to `onJump`, and the
 * caller does the scrolling. The same markup serves as column and strip; classes change the
 * layout, and a ref changes the roving behaviour.
 */
import {
  Button,
  ChevronLeftIcon,
  HoverPill,
  rovingList,
  rovingStrip,
  surfaceClass,
  useNarrower,
} from '../kit'
import { headingId, type SettingsSection } from './settings-section'
import { SETTINGS_COPY } from './texts'

/**
 * `sections` arrives already filtered by `isShown`. `onJump` expects the plain section id, not the
 * id of its heading.
 */
type Props = { sections: readonly SettingsSection[]; onJump: (sectionId: string) => void; onBack: () => void }

/** The back button and a link to each section: a column, or in a narrow window a strip above the sections. */
export const SettingsMenu = ({ sections, onJump, onBack }: Props) => {
  // 768 pixels is Tailwind's default `md` breakpoint, which the classes below use. Keep the two
  // equal, or the roving behaviour and the visible layout would switch at different widths.
  const strip = useNarrower(768)
  return (
    <nav aria-label={SETTINGS_COPY.menu} className={surfaceClass('flex shrink-0 flex-col md:w-64')}>
      <div className="px-2 pt-3 max-md:pt-2">
        <Button autoFocus variant="ghost" onClick={onBack} className="pl-2">
          <ChevronLeftIcon size={16} />
          {SETTINGS_COPY.back}
        </Button>
      </div>
      <h1 className="px-5 pt-3 pb-2 text-xl font-semibold max-md:sr-only">{SETTINGS_COPY.title}</h1>
      <div
        ref={strip ? rovingStrip : rovingList}
        className="relative flex min-h-0 overflow-auto p-2 pt-1 max-md:overflow-y-hidden md:flex-col"
      >
        <HoverPill />
        {sections.map(
          ({ id, link }, index) =>
            link && (
              <a
                key={id}
                href={`#${headingId(id)}`}
                aria-current={index === 0 ? 'page' : undefined}
                onClick={(event) => {
                  event.preventDefault() // keeps the page's address unchanged
                  // `useJump` derives the heading's id itself, so passing the `href` value here
                  // would find nothing.
                  onJump(id)
                }}
                className="pill-row flex h-8 shrink-0 items-center gap-2.5 rounded-lg px-3 text-sm focus-visible:-outline-offset-2 aria-[current=page]:bg-selected aria-[current=page]:font-medium"
              >
                <span className="text-muted-foreground">
                  <link.icon size={16} />
                </span>
                {link.label}
              </a>
            ),
        )}
      </div>
    </nav>
  )
}
