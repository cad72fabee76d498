import type { DesignFrame } from '@pelmoria/contract'
import { useEffect } from 'react'
import { pickStore } from '../../picked'
import { editorElements } from '../source'

/** What the editor last reported through `onSelect`. */
export interface EditorSelection {
  slide: string
  ats: readonly number[]
}

interface Place {
  deck: string
  slides: readonly DesignFrame[]
  selected: string | null | undefined
  selection: EditorSelection | null | undefined
}

/** Tells the conversation's composer where the person is in the editor. No place: no deck is open, or not read yet. */
export const useEditorPlace = (sessionKey: string, place: Place | undefined): void => {
  const deck = place?.deck
  const shown = place?.slides.find(({ name }) => name === place.selected) ?? place?.slides[0]
  const slide = shown?.name ?? null
  const html = shown?.html ?? ''
  const ats = place?.selection?.slide === slide ? place.selection.ats : undefined

  useEffect(() => {
    if (deck === undefined) pickStore.setContext(sessionKey, null)
    // Keep the last reported place while the selection's page is being read again.
    else if (html || !ats?.length)
      pickStore.setContext(sessionKey, { deck, slide, elements: editorElements(html, ats ?? []) })
  }, [sessionKey, deck, slide, html, ats])
  useEffect(() => () => pickStore.setContext(sessionKey, null), [sessionKey])
}
