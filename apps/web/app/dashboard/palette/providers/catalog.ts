import type { CommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import {
  createCommandProviderCatalog,
  type HostAvailability,
  type ProviderBinding,
  type ProviderCapability,
} from '@zenqo/command-kit/provider-catalog.ts'
import type { PaletteProvider } from '../intents/command-intent.ts'
import { actionsProvider } from './actions.ts'
import { askQiroProvider } from './ask-qiro.ts'
import { groupsProvider } from './groups.ts'
import { threadsProvider } from './mail-threads.ts'
import { navigateProvider } from './navigate.ts'
import { companiesProvider, peopleProvider } from './people.ts'
import { snoozeProvider } from './snooze.ts'
import { systemProvider } from './system.ts'
import { feedProvider, notesProvider, tasksProvider } from './work.ts'

const everywhere: HostAvailability = { web: 'available', native: 'available' }
const hereAlone = (nativeReason: string): HostAvailability => ({
  web: 'available',
  native: 'unsupported',
  nativeReason,
})

const NO_MENTIONS = hereAlone(
  'iPhone Search has no mention-mode entry point or editor insertion target; mentions are selected inside the native note composer.',
)
const NO_SELECTION = hereAlone('iPhone Search opens globally and has no production selection-context entry point.')
const NO_SNOOZE = hereAlone('iPhone Search has no production snooze-mode entry point or snooze route handler.')
const NATIVE_CHROME = hereAlone('Browser-only session and panel callbacks are owned by native account chrome.')

type Data = ProviderCapability['data'][number]
type Intent = ProviderCapability['intents'][number]
const data = (kind: string, source = 'local-store', hosts = everywhere): Data => ({ kind, source, hosts })
const intent = (kind: string, hosts = everywhere, portability: Intent['portability'] = 'portable'): Intent => ({
  kind,
  portability,
  hosts,
})
const bind = (
  provider: PaletteProvider,
  read: Data[],
  intents: Intent[] = [intent('navigate')],
  hosts = everywhere,
): ProviderBinding<PaletteProvider> => ({ provider, capability: { hosts, data: read, intents } })

/** In the order in which they are asked, which decides between equals. */
const BINDINGS = [
  bind(askQiroProvider, [data('assistant-query', 'query-passthrough')], [intent('ask-qiro')]),
  bind(navigateProvider, [data('navigation', 'static')]),
  bind(
    systemProvider,
    [data('system-actions', 'static', NATIVE_CHROME)],
    [
      intent('navigate'),
      intent(
        'callback',
        hereAlone('Browser agent-panel and credential-revocation callbacks cannot cross hosts.'),
        'web-only',
      ),
    ],
    NATIVE_CHROME,
  ),
  bind(peopleProvider, [data('people')], [intent('navigate'), intent('mention-select', NO_MENTIONS)]),
  bind(companiesProvider, [data('companies')], [intent('navigate'), intent('mention-select', NO_MENTIONS)]),
  bind(groupsProvider, [data('groups')]),
  bind(threadsProvider, [data('thread-metadata')]),
  bind(tasksProvider, [data('tasks')]),
  bind(feedProvider, [data('feed-events')]),
  bind(notesProvider, [data('contact-notes'), data('people')]),
  bind(
    actionsProvider,
    [data('system-actions', 'static'), data('selection-context', 'selection-context', NO_SELECTION)],
    [
      intent('navigate'),
      intent('local-mutation', NO_SELECTION),
      intent('callback', hereAlone('The Add Note command targets a browser DOM focus event.'), 'web-only'),
    ],
  ),
  bind(
    snoozeProvider,
    [data('temporal-suggestions', 'local-parser', NO_SNOOZE)],
    [intent('snooze-select', NO_SNOOZE)],
    NO_SNOOZE,
  ),
]

export const catalog = createCommandProviderCatalog(BINDINGS)

/** Returns the way to take them all out again. */
export function registerWebCommandProviders(registry: CommandRegistry<PaletteProvider>): () => void {
  const leaving = catalog.providers.map(provider => registry.register(provider))
  return () => leaving.forEach(leave => leave())
}
