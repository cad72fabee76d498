/*
 * Finds the colours and text sizes that a slide's theme defines as custom properties. The
 * declarations are collected from the style elements, each is resolved to a final value, and
 * patterns then sort it into colours or sizes or drop it. The CSS is matched as text, without
 * regard to selectors or media queries.
 */
import { elementsOf, textOf } from './page-elements'

export interface ThemeVar {
  /** Includes the two hyphens. */
  name: string
  /**
   * The resolved value, for display or comparison. The name is what a style refers to.
   */
  value: string
}

export interface ThemeVars {
  colors: ThemeVar[]
  sizes: ThemeVar[]
}

/**
 * Ends circular references: `--a: var(--b)` with `--b: var(--a)` passes this depth, resolves to
 * undefined and is not offered.
 */
const MAX_DEPTH = 8
const VAR_NAME = /^--[a-z0-9-]{1,64}$/
const COLOR = /^(?:#[0-9a-f]{3,8}|(?:rgba?|hsla?|hwb|(?:ok)?(?:lab|lch))\([0-9a-z%.,\s/+-]*\)|white|black)$/i
const SIZE = /^(?:-?\d+(?:\.\d+)?(?:px|r?em|%|vw|vh|pt)|(?:clamp|calc|min|max)\([0-9a-z%.,\s/*+-]*\))$/i
/**
 * The name has to match as well, since a length such as `--spacing-lg: 24px` says nothing about
 * text.
 */
const SIZE_NAME = /^--(?:text|font-size|fs|size-text|type)(?:-.+)?$/

/** The custom properties of the slide's style elements. The first declaration of a name wins. */
const cssVars = (source: string): Map<string, string> => {
  const variables = new Map<string, string>()
  for (const style of elementsOf(source).filter(({ tagName }) => tagName === 'style')) {
    // Comments go first, or a declaration inside one would count and, being first, win over the
    // real one.
    const css = textOf(style).replace(/\/\*.*?\*\//gs, '')
    for (const [, name = '', value = ''] of css.matchAll(/(--[\w-]+)\s*:([^;{}]*)/g)) {
      // A blank declaration does not claim the name, so a later one with a value can.
      if (value.trim() && !variables.has(name)) variables.set(name, value.trim())
    }
  }
  return variables
}

/**
 * Commas inside parentheses do not split: "rgb(1, 2, 3), #fff" gives "rgb(1, 2, 3)". Without an
 * outer comma the result is undefined.
 */
const firstArgument = (list: string): string | undefined => {
  let depth = 0
  for (let index = 0; index < list.length; index++) {
    if (list[index] === '(') depth++
    else if (list[index] === ')') depth--
    else if (list[index] === ',' && depth === 0) return list.slice(0, index)
  }
  return undefined
}

/** Resolves `var()`, and uses the light value of `light-dark()`. */
const resolveVar = (
  variables: ReadonlyMap<string, string>,
  value: string | undefined,
  depth = 0,
): string | undefined => {
  if (value === undefined || depth > MAX_DEPTH) return undefined
  const text = value.trim()
  const sides = /^light-dark\((.*)\)$/is.exec(text)?.[1]
  if (sides !== undefined) return resolveVar(variables, firstArgument(sides), depth + 1)
  const [, name, fallback] = /^var\(\s*(--[\w-]+)\s*(?:,(.*))?\)$/s.exec(text) ?? []
  // A declared variable beats the fallback. With neither, the next call gets undefined and the
  // variable is dropped. Text that is not wholly one `var()` is returned as it stands.
  return name ? resolveVar(variables, variables.get(name) ?? fallback, depth + 1) : text
}

/** The colours and text sizes that the properties panel offers. */
export const themeVars = (source: string): ThemeVars => {
  const variables = cssVars(source)
  const offered: ThemeVars = { colors: [], sizes: [] }
  for (const [name, declared] of variables) {
    const value = VAR_NAME.test(name) && resolveVar(variables, declared)
    if (!value) continue
    // Colours are tested first, so `--text-color: #abc` becomes a colour although its name also
    // fits a text size.
    if (COLOR.test(value)) offered.colors.push({ name, value })
    else if (SIZE_NAME.test(name) && SIZE.test(value)) offered.sizes.push({ name, value })
  }
  return offered
}
