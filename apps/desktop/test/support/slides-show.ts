import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { openSlidesApplication } from './slides-application'

/** Only without windows can the browser be given a second display. Our own check wants a display's name. */
const TWO_DISPLAYS = {
  browserFlags: `--headless=new '--screen-info={0,0 1440x900}{1440,0 1280x720}'`,
  env: { DISPLAY: undefined, WAYLAND_DISPLAY: 'none' },
}

/** Stands in for the system's save dialog, and for its file manager: the person accepts the name, in the home folder. */
const PROGRAMS = {
  zenity: 'for option; do case $option in --filename=*) echo "$HOME/$(basename -- "$option")";; esac; done',
  'xdg-open': '',
}

/** The started application on two displays, with the sample deck open in the editor. */
export const openDeckToShow = async (slides = 6) => {
  let deck = {} as ReturnType<typeof writeSampleDeck>
  const opened = await openSlidesApplication((cwd) => {
    deck = writeSampleDeck(cwd, { slides })
    for (const [name, script] of Object.entries(PROGRAMS)) {
      writeFileSync(path.join(cwd, '..', 'bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o700 })
    }
    return {}
  }, TWO_DISPLAYS)
  return { ...opened, deck, openDeck: () => opened.button(`${deck.title} 열기`).click() }
}
