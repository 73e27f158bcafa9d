/** What a version of the mirror no longer has. Only this may be dropped from an older store. */
export interface Retirement {
  /** The first version without it. */
  version: number
  tables?: readonly string[]
  /** By table name. */
  columns?: Readonly<Record<string, readonly string[]>>
}

/** Changes that still wait for one of these tables, and their replication, go with it. */
export const INTELLIGENCE_TABLES: readonly string[] = [
  'action_items',
  'action_view_items',
  'action_projection_states',
  'mail_action_readiness_states',
  'agent_drafts',
  'briefing_items',
  'briefing_actions',
  'briefing_preferences',
  'briefing_synthesis_runs',
  'commitments',
  'intent_roster_items',
  'meeting_preparation_edits',
  'message_triage',
]

/** Version 0 stands for the mirrors that were written before they had one. */
export const RETIREMENTS: readonly Retirement[] = [
  {
    version: 1,
    tables: [
      'mail_drafts',
      'email_reminders',
      'replication_tombstones',
      'cos_profile',
      'cos_pillars',
      'cos_goals',
      'cos_voice_examples',
      'cos_contact_tiers',
      'cos_meeting_intelligence_config',
      'cos_directives',
      'cos_actions',
    ],
    columns: {
      contacts: [
        'warmth_score',
        'warmth_trend',
        'warmth_calculated_at',
        'warmth_breakdown',
        'current_company_website',
        'is_provisional',
      ],
      contact_touches: ['identity_id'],
      contact_notes: ['remind_at', 'reminder_status'],
      tasks: ['reminder_at'],
    },
  },
  { version: 12, tables: ['member_invitations'] },
  {
    version: 13,
    tables: ['pipeline_stages', 'stage_transitions', ...INTELLIGENCE_TABLES],
    columns: {
      contact_lists: [
        'is_project',
        'fields_config',
        'template_type',
        'cadence_days',
        'is_briefing_source',
        'cadence_updated_at',
      ],
      contact_list_members: ['stage_id', 'entered_stage_at', 'custom_fields'],
      intents: ['project_list_id'],
      mailbox_messages: [
        'triage_intent',
        'triage_priority',
        'triage_scored_at',
        'context_insight',
        'suggested_action_label',
        'briefing_worthy',
        'needs_reply',
        'triage_prompt_version',
        'awaiting_response',
        'qiro_composed',
      ],
      feed_events: ['briefing_worthy', 'context_insight', 'suggested_action_label'],
      scheduled_emails: ['agent_draft_id', 'sequence_id'],
    },
  },
  { version: 21, columns: { inbox_splits: ['show_in_primary', 'notify', 'account_ids', 'folder_scope'] } },
  { version: 24, columns: { mail_threads: ['category_source_revision', 'intelligence', 'classified_at'] } },
]
