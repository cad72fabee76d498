/*
 * Describes the rail tab for mods and derives its state from the chat's mod list. The tab bodies
 * are loaded on demand, and both come from the same module. While a mod waits for permission, the
 * tab is marked as new and asks to be opened.
 */
import type { ModIcon } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import {
  FileTextIcon,
  FolderIcon,
  FrameIcon,
  GlobeIcon,
  GridIcon,
  ImageIcon,
  InfoIcon,
  LayersIcon,
  ListChecksIcon,
  lazyComponent,
  PaletteIcon,
  PlayIcon,
} from '../kit'
import type { RailTab } from '../rail'
import { ModsButton } from './mods-button'
import { placed } from './placed'
import { MOD_COPY } from './texts'

const MOD_ICON: Record<ModIcon, RailTab['icon']> = {
  layers: LayersIcon,
  'list-checks': ListChecksIcon,
  'file-text': FileTextIcon,
  folder: FolderIcon,
  frame: FrameIcon,
  info: InfoIcon,
  palette: PaletteIcon,
  play: PlayIcon,
  image: ImageIcon,
  globe: GlobeIcon,
}

const ModTab = lazyComponent(async () => (await import('./mod-tabs')).ModTab)

/** The management list, followed by one tab for each tab mod that is on. */
export const modsTab: RailTab = {
  id: 'mods',
  label: MOD_COPY.tab,
  icon: GridIcon,
  useStatus({ chat }, open) {
    const { mods, available } = chat.mods
    // Joined into a string so that the effect compares ids by content, not by array identity. With
    // two mods waiting, "a b" becomes "b" once the first is settled, and the effect runs again.
    const asking = mods.flatMap(({ id, state }) => (state === 'ask' ? id : [])).join(' ')
    // Lets the effect call the latest `open` without running again whenever that function changes.
    const openUnless = useEffectEvent(open)
    useEffect(() => {
      if (asking) openUnless('popped-out')
    }, [asking])

    const followers = placed(available ? mods : [], 'tab').map(({ id, name, icon }) => ({
      id: `mod:${id}`,
      label: name,
      icon: MOD_ICON[icon] ?? LayersIcon, // a newer PC may know more icons
      layout: 'wide' as const,
      body: ModTab,
    }))
    // Not offered without any mods, even if the engine supports them.
    return { offered: available && mods.length > 0, mark: asking ? 'new' : undefined, followers }
  },
  button: ModsButton,
  body: lazyComponent(async () => (await import('./mod-tabs')).ManageTab),
}
