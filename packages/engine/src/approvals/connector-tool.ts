import { cut } from '../core'
import { type ConnectorEffect, OBJECTS, VERBS } from './connector-texts'
import { firstLine, textField } from './tool-input'

/** What the name of a connector's tool says about it, in words for the person. */
export interface ConnectorTool {
  service: string
  action: string
  object: string | null
  effect: ConnectorEffect
}

/** The first row with one of the words; earlier words of the name count more. */
const rowOf = <Row extends readonly [string, ...unknown[]]>(
  rows: readonly Row[],
  words: readonly string[],
): Row | undefined =>
  words.map((word) => rows.find(([known]) => known.split(' ').includes(word))).find((row) => row)

/** Null for a tool that belongs to no tool server. */
export const connectorTool = (tool: string): ConnectorTool | null => {
  const [, server, name] = /^mcp__(.+?)__(.+)$/s.exec(tool) ?? []
  if (!server || !name) return null

  const words = name.split(/[_\-\s]+|(?<=[a-z])(?=[A-Z])/).map((word) => word.toLowerCase())
  const [, action = name.replaceAll('_', ' '), effect = 'change'] = rowOf(VERBS, words) ?? []
  const [, object = null] = rowOf(OBJECTS, words) ?? []
  return { service: serviceName(server), action, object, effect }
}

export const serviceName = (server: string): string =>
  server
    .replace(/^claude_ai_/, '')
    .replace(/[_-]+/g, ' ')
    .trim()
    .replace(/(?<!\S)\S/gu, (letter) => letter.toUpperCase()) || server

const TARGET_FIELDS =
  'query q search subject title name to recipient url path file_path prompt text message id'.split(' ')

/** What the call is about, as far as a field of its input tells. */
export const toolTarget = (input: unknown): string | null => {
  const value = TARGET_FIELDS.map((field) => textField(input, field).trim()).find((text) => text !== '')
  if (value === undefined) return null
  const line = firstLine(value)
  return line.length > 60 ? `${cut(line, 59)}…` : line
}
