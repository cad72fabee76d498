import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import type { z as Zod } from 'zod'

/** Converts a tool's JSON Schema to a Zod shape. */
export const inputShape = (z: typeof Zod, schema: Tool['inputSchema']): Record<string, Zod.ZodType> => {
  const { properties = {}, required = [], $schema, $defs, definitions } = schema
  const typeOf = (property: object): Zod.ZodType => {
    try {
      // Without the default value, which Zod would add to the input.
      const { default: _, ...field } = property as Record<string, unknown>
      return z.fromJSONSchema({ $schema, $defs, definitions, ...field } as Parameters<
        typeof z.fromJSONSchema
      >[0])
    } catch {
      return z.unknown() // Zod cannot convert this schema; the program validates its input itself
    }
  }
  return Object.fromEntries(
    Object.entries(properties).map(([name, property]) => {
      const type = typeOf(property)
      return [name, required.includes(name) ? type : type.optional()]
    }),
  )
}
