import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { openSlidesApplication } from './slides-application'

/**
 * The browser can simulate a second display only when it is headless. The application's own check still needs the name
 * of a display.
 */
const TWO_DISPLAYS = {
  browserFlags: `--headless=new '--screen-info={0,0 1440x900}{1440,0 1280x720}'`,
  env: { DISPLAY: undefined, WAYLAND_DISPLAY: 'none' },
}

/**
 * Stand-ins for the system's save dialog and its file manager. The person accepts the suggested name, in the home
 * folder.
 */
const PROGRAMS = {
  zenity: 'for option; do case $option in --filename=*) echo "$HOME/$(basename -- "$option")";; esac; done',
  'xdg-open': '',
}

/** Starts the application on two displays, with the sample deck open in the editor. */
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
