export type EventProperties = Readonly<Record<string, string | number | boolean | null | undefined>>

/** Records a product event. Stub: analytics are not set up yet, so the event is dropped. */
export function track(_event: string, _properties: EventProperties = {}): void {}
