/** A form after its `sent` texts were stored: they go, but what was typed over them meanwhile stays. */
export const withoutSent = <Form extends Record<string, string>>(now: Form, sent: Partial<Form>): Form => {
  const unchanged = Object.keys(sent).filter((key) => now[key] === sent[key])
  return { ...now, ...Object.fromEntries(unchanged.map((key) => [key, ''])) }
}
