DO $$ BEGIN
  CREATE TYPE "folder_kind" AS ENUM ('inbox', 'sent', 'drafts', 'archive', 'trash', 'spam', 'snoozed', 'scheduled', 'other');
EXCEPTION WHEN duplicate_object THEN NULL;
END $$;

DO $$ BEGIN
  CREATE TYPE "message_status" AS ENUM ('received', 'draft', 'sent', 'archived', 'deleted');
EXCEPTION WHEN duplicate_object THEN NULL;
END $$;

CREATE TABLE IF NOT EXISTS "contacts" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "full_name" varchar(255) NOT NULL,
  "first_name" text,
  "last_name" text,
  "photo_url" text,
  "current_title" varchar(255),
  "current_company_name" varchar(255),
  "current_company_gid" uuid,
  "other_company_gids" uuid[] NOT NULL DEFAULT '{}'::uuid[],
  "headline" text,
  "bio" text,
  "location_city" text,
  "location_country" text,
  "location_name" text,
  "latitude" numeric(10,8),
  "longitude" numeric(11,8),
  "geocoded_at" timestamp with time zone,
  "linkedin_public_id" varchar(100),
  "linkedin_url" text,
  "global_profile_id" uuid,
  "data_source" varchar(50) NOT NULL DEFAULT 'manual',
  "linkedin_last_synced_at" timestamp with time zone,
  "relationship_type" varchar(50) NOT NULL DEFAULT 'lead',
  "relationship_origin" varchar(255),
  "outreach_status" varchar(50) DEFAULT 'Uncontacted',
  "primary_email" varchar(255),
  "work_email" varchar(255),
  "personal_email" varchar(255),
  "email_verified" boolean DEFAULT FALSE,
  "email_verified_at" timestamp with time zone,
  "email_source" varchar(50),
  "phone_number" varchar(50),
  "phone_type" varchar(20),
  "last_touch_at" timestamp with time zone,
  "last_inbound_at" timestamp with time zone,
  "last_outbound_at" timestamp with time zone,
  "last_touch_channel" varchar(30),
  "ai_summary" text,
  "ai_summary_updated_at" timestamp with time zone,
  "pet_name" varchar(100),
  "custom_memory" jsonb DEFAULT '{}'::jsonb,
  "computed_groups" jsonb,
  "computed_smart_groups" jsonb,
  "next_followup_date" timestamp with time zone,
  "is_archived" boolean NOT NULL DEFAULT FALSE,
  "archived_at" timestamp with time zone,
  "archived_reason" varchar(100),
  "is_self" boolean NOT NULL DEFAULT FALSE,
  "referred_by_id" uuid,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "contact_touches" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "contact_id" uuid NOT NULL,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "channel" varchar(20) NOT NULL,
  "direction" varchar(16) NOT NULL,
  "occurred_at" timestamp with time zone NOT NULL,
  "source_type" varchar(50),
  "source_id" varchar(100),
  "metadata" jsonb,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "user_companies" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "global_company_id" uuid NOT NULL,
  "contact_count" integer NOT NULL DEFAULT 0,
  "alumni_count" integer NOT NULL DEFAULT 0,
  "is_watchlisted" boolean NOT NULL DEFAULT FALSE,
  "tags" jsonb,
  "last_signal_at" timestamp with time zone,
  "company_name" varchar(255),
  "logo_url" text,
  "industry" varchar(255),
  "website" text,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "linkedin_profile_changes" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "contact_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "change_type" varchar(50) NOT NULL,
  "old_value" text,
  "new_value" text,
  "old_title" text,
  "old_company" text,
  "new_title" text,
  "new_company" text,
  "metadata" jsonb,
  "detected_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "is_processed" boolean NOT NULL DEFAULT FALSE,
  "processed_at" timestamp with time zone
);

CREATE TABLE IF NOT EXISTS "identity_review_items" (
  "id" uuid PRIMARY KEY,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "channel" text NOT NULL,
  "identifier" text NOT NULL,
  "display" text NOT NULL,
  "presented_names" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "candidate_ids" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "kind" text NOT NULL,
  "revision" text NOT NULL,
  "status" text NOT NULL,
  "last_seen_at" timestamp with time zone,
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "discovery_needs" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "mission_id" uuid,
  "conversation_id" uuid,
  "intent_id" uuid,
  "origin" text NOT NULL,
  "statement" text NOT NULL,
  "requirements" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "place" text,
  "network" jsonb,
  "wanted" integer NOT NULL,
  "search_state" jsonb,
  "status" text NOT NULL DEFAULT 'active',
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "discovery_matches" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "need_id" uuid NOT NULL,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "discovered_profile_id" uuid NOT NULL,
  "name" text NOT NULL,
  "headline" text,
  "location" text,
  "degree" text,
  "profile_url" text,
  "photo_url" text,
  "tier" text NOT NULL,
  "fit" real,
  "verdicts" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "evidence" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "route" jsonb,
  "shared_top20" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "state" text NOT NULL DEFAULT 'new',
  "dismiss_reason" text,
  "judge_model" text,
  "intro_draft_revision" integer,
  "first_seen_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "last_seen_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "ledger_items" (
  "id" uuid PRIMARY KEY,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "contact_id" uuid,
  "company_id" uuid,
  "counterparty_label" text,
  "direction" text NOT NULL,
  "kind" text NOT NULL,
  "title" text NOT NULL,
  "basis" text NOT NULL,
  "act" text,
  "category" text,
  "due_at" timestamp with time zone,
  "status" text NOT NULL DEFAULT 'open',
  "thread_id" uuid,
  "event_id" uuid,
  "task_id" uuid,
  "need_id" uuid,
  "workstream_id" uuid,
  "opened_at" timestamp with time zone NOT NULL DEFAULT now(),
  "closed_at" timestamp with time zone,
  "close_reason" text,
  "last_activity_at" timestamp with time zone NOT NULL DEFAULT now(),
  "last_told_at" timestamp with time zone,
  "quiet_until" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "home_boards" (
  "id" uuid PRIMARY KEY,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "host" text NOT NULL DEFAULT 'web',
  "layout" jsonb NOT NULL,
  "layout_version" integer NOT NULL DEFAULT 1,
  "revision" bigint NOT NULL DEFAULT 1,
  "last_op_id" uuid,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "contact_notes" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "contact_id" uuid NOT NULL,
  "content" text NOT NULL,
  "content_plain" text,
  "mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "company_mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "tagged_ids" uuid[] NOT NULL DEFAULT '{}'::uuid[],
  "labels" jsonb DEFAULT '[]'::jsonb,
  "parsed_date" timestamp with time zone,
  "entities" jsonb DEFAULT '{}'::jsonb,
  "pinned" boolean NOT NULL DEFAULT FALSE,
  "is_ai_generated" boolean NOT NULL DEFAULT FALSE,
  "origin" text DEFAULT 'member',
  "basis" text,
  "quote" text,
  "source_ref" jsonb DEFAULT '{}'::jsonb,
  "observed_at" timestamp with time zone,
  "valid_until" timestamp with time zone,
  "state" text DEFAULT 'active',
  "state_reason" text,
  "agent_run_id" uuid,
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "company_notes" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "company_id" uuid NOT NULL,
  "content" text NOT NULL,
  "content_plain" text,
  "mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "company_mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "tagged_ids" uuid[] NOT NULL DEFAULT '{}'::uuid[],
  "labels" jsonb DEFAULT '[]'::jsonb,
  "parsed_date" timestamp with time zone,
  "entities" jsonb DEFAULT '{}'::jsonb,
  "pinned" boolean NOT NULL DEFAULT FALSE,
  "is_ai_generated" boolean NOT NULL DEFAULT FALSE,
  "origin" text DEFAULT 'member',
  "basis" text,
  "quote" text,
  "source_ref" jsonb DEFAULT '{}'::jsonb,
  "observed_at" timestamp with time zone,
  "valid_until" timestamp with time zone,
  "state" text DEFAULT 'active',
  "state_reason" text,
  "agent_run_id" uuid,
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "tasks" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "title" varchar(500) NOT NULL,
  "description" text,
  "status" varchar(30) NOT NULL DEFAULT 'todo',
  "priority" varchar(20) NOT NULL DEFAULT 'none',
  "completed" boolean NOT NULL DEFAULT FALSE,
  "completed_at" timestamp with time zone,
  "due_at" timestamp with time zone,
  "unified_contact_id" uuid,
  "company_id" uuid,
  "linked_entity_type" varchar(50),
  "linked_entity_id" uuid,
  "recurrence_rule" text,
  "reminder" jsonb,
  "recurrence_parent_id" uuid,
  "ai_suggestion" text,
  "ai_priority" varchar(20),
  "section" varchar(100),
  "sort_order" integer NOT NULL DEFAULT 0,
  "source" varchar(50),
  "source_id" uuid,
  "delegated_to" varchar(255),
  "labels" jsonb DEFAULT '[]'::jsonb,
  "mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "snoozed_items" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "entity_type" varchar(50) NOT NULL,
  "entity_id" uuid NOT NULL,
  "snooze_until" timestamp with time zone NOT NULL,
  "status" varchar(20) NOT NULL DEFAULT 'pending',
  "context_text" text,
  "source_title" varchar(500),
  "source_preview" text,
  "mentions" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "feed_events" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "event_type" varchar(50) NOT NULL,
  "title" text NOT NULL,
  "description" text,
  "contact_id" uuid,
  "company_id" uuid,
  "company_name" varchar(255),
  "company_logo_url" text,
  "source_id" varchar(255) NOT NULL,
  "event_data" jsonb,
  "is_read" boolean NOT NULL DEFAULT FALSE,
  "is_pinned" boolean NOT NULL DEFAULT FALSE,
  "is_dismissed" boolean NOT NULL DEFAULT FALSE,
  "expires_at" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "calendar_events" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "connection_id" uuid NOT NULL,
  "provider_event_id" varchar(255) NOT NULL,
  "provider_calendar_id" varchar(255),
  "ical_uid" varchar(255),
  "recurring_event_id" varchar(255),
  "title" text,
  "description" text,
  "location" text,
  "start_time" timestamp with time zone NOT NULL,
  "end_time" timestamp with time zone NOT NULL,
  "timezone" varchar(50) NOT NULL DEFAULT 'UTC',
  "is_all_day" boolean NOT NULL DEFAULT FALSE,
  "is_recurring" boolean NOT NULL DEFAULT FALSE,
  "recurrence_rule" text,
  "status" varchar(30) NOT NULL DEFAULT 'confirmed',
  "visibility" varchar(30) NOT NULL DEFAULT 'public',
  "show_as" varchar(20),
  "organizer_email" varchar(255),
  "organizer_contact_id" uuid,
  "is_self_organized" boolean NOT NULL DEFAULT FALSE,
  "conference_url" text,
  "conference_type" varchar(50),
  "color" varchar(20),
  "sync_eligible" boolean NOT NULL DEFAULT TRUE,
  "raw_data" jsonb,
  "provider_updated_at" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "calendar_event_attendees" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "event_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "email" varchar(255) NOT NULL,
  "name" varchar(255),
  "contact_id" uuid,
  "response_status" varchar(30) NOT NULL DEFAULT 'needs_action',
  "is_optional" boolean NOT NULL DEFAULT FALSE,
  "is_organizer" boolean NOT NULL DEFAULT FALSE,
  "is_self" boolean NOT NULL DEFAULT FALSE,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "mailbox_messages" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "connection_id" uuid,
  "message_id" varchar(500) NOT NULL,
  "provider_message_id" varchar(500),
  "draft_origin" text,
  "thread_id" varchar(255),
  "conversation_id" uuid,
  "intelligence_revision" integer DEFAULT 1,
  "rfc_message_id" varchar(998),
  "in_reply_to" varchar(998),
  "references" text,
  "reply_to" varchar(255),
  "from_email" varchar(255),
  "from_name" varchar(255),
  "from_contact_id" uuid,
  "to_recipients" jsonb DEFAULT '[]'::jsonb,
  "cc_recipients" jsonb DEFAULT '[]'::jsonb,
  "bcc_recipients" jsonb DEFAULT '[]'::jsonb,
  "subject" text,
  "snippet" text,
  "body_text" text,
  "body_html" text,
  "content_split" jsonb,
  "folder" "folder_kind" NOT NULL DEFAULT 'inbox',
  "classification" varchar(30),
  "split_category" varchar(20),
  "status" "message_status" NOT NULL DEFAULT 'received',
  "is_read" boolean NOT NULL DEFAULT FALSE,
  "is_starred" boolean NOT NULL DEFAULT FALSE,
  "is_archived" boolean NOT NULL DEFAULT FALSE,
  "is_deleted" boolean NOT NULL DEFAULT FALSE,
  "is_draft" boolean NOT NULL DEFAULT FALSE,
  "draft_revision" integer NOT NULL DEFAULT 1,
  "is_outbound" boolean NOT NULL DEFAULT FALSE,
  "has_attachments" boolean NOT NULL DEFAULT FALSE,
  "attachments" jsonb DEFAULT '[]'::jsonb,
  "provider_labels" jsonb DEFAULT '[]'::jsonb,
  "scheduled_at" timestamp with time zone,
  "company_id" uuid,
  "sequence_id" uuid,
  "sent_at" timestamp with time zone,
  "received_at" timestamp with time zone,
  "retention_expires_at" timestamp with time zone,
  "snoozed_until" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "delivery_sort_at" timestamp with time zone
);

CREATE TABLE IF NOT EXISTS "mail_threads" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "thread_id" varchar(500) NOT NULL,
  "connection_id" uuid,
  "representative_message_id" uuid,
  "superseded_by" uuid,
  "from_email" varchar(255),
  "from_name" varchar(255),
  "from_contact_id" uuid,
  "to_recipients" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "has_inbox" boolean NOT NULL DEFAULT FALSE,
  "has_sent" boolean NOT NULL DEFAULT FALSE,
  "has_archive" boolean NOT NULL DEFAULT FALSE,
  "eligible" boolean NOT NULL DEFAULT FALSE,
  "has_calendar" boolean NOT NULL DEFAULT FALSE,
  "category" varchar(30),
  "important" boolean,
  "rule_effect" text,
  "rule_matches" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "provider_pile" text NOT NULL DEFAULT 'unknown',
  "member_rule" text,
  "needs_you" boolean,
  "waiting" boolean,
  "needs_you_hidden_until" timestamp with time zone,
  "needs_you_expires_at" timestamp with time zone,
  "waiting_expires_at" timestamp with time zone,
  "act_type" varchar(30),
  "act_source_message_id" uuid,
  "act_expires_at" timestamp with time zone,
  "source_revision" integer NOT NULL DEFAULT 1,
  "classified_revision" integer,
  "classifier_version" text,
  "source_hash" text,
  "last_message_at" timestamp with time zone NOT NULL,
  "first_message_at" timestamp with time zone NOT NULL,
  "message_count" integer NOT NULL DEFAULT 0,
  "unread_count" integer NOT NULL DEFAULT 0,
  "has_attachments" boolean NOT NULL DEFAULT FALSE,
  "is_starred" boolean NOT NULL DEFAULT FALSE,
  "primary_folder" "folder_kind" NOT NULL DEFAULT 'inbox',
  "label_set" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "participants" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "subject_normalized" varchar(500),
  "snippet" text,
  "archived" boolean NOT NULL DEFAULT FALSE,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "attention" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "source" text NOT NULL,
  "conversation_key" text NOT NULL,
  "connection_id" uuid,
  "revision" integer NOT NULL DEFAULT 1,
  "judged_revision" integer,
  "verdict" text NOT NULL DEFAULT 'unknown',
  "owed" text NOT NULL DEFAULT 'unknown',
  "category" text,
  "anchor_message_id" text,
  "state" text NOT NULL DEFAULT 'open',
  "closed_by" text,
  "contact_id" uuid,
  "title" text NOT NULL DEFAULT '',
  "preview" text NOT NULL DEFAULT '',
  "preview_expires_at" timestamp with time zone,
  "last_message_at" timestamp with time zone NOT NULL,
  "ledger_id" uuid,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "email_attachments" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "message_id" uuid NOT NULL,
  "filename" varchar(255) NOT NULL,
  "mime_type" varchar(100) NOT NULL,
  "size_bytes" integer NOT NULL,
  "storage_path" text,
  "content_id" varchar(255),
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "email_templates" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "name" varchar(255) NOT NULL,
  "subject" text NOT NULL,
  "body" text NOT NULL,
  "variables" jsonb DEFAULT '[]'::jsonb,
  "use_case" varchar(50) NOT NULL DEFAULT 'Custom',
  "channel" varchar(30) NOT NULL DEFAULT 'email',
  "times_used" integer NOT NULL DEFAULT 0,
  "total_responses" integer NOT NULL DEFAULT 0,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "inbox_splits" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "slug" varchar(80) NOT NULL,
  "name" varchar(120) NOT NULL,
  "kind" varchar(20) NOT NULL DEFAULT 'query',
  "category" varchar(20),
  "definition" text,
  "sender_domains" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "sender_emails" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "revision" integer NOT NULL DEFAULT 1,
  "position" integer NOT NULL DEFAULT 100,
  "enabled" boolean NOT NULL DEFAULT TRUE,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "scheduled_emails" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "contact_id" uuid,
  "connection_id" uuid,
  "parent_email_id" uuid,
  "ask_item_id" uuid,
  "draft_message_id" uuid,
  "drafted_at" timestamp with time zone,
  "draft_revision" integer,
  "provider_draft_id" text,
  "draft_provider_message_id" text,
  "thread_id" varchar(255),
  "in_reply_to" varchar(998),
  "to_emails" jsonb NOT NULL DEFAULT '[]'::jsonb,
  "cc_emails" jsonb DEFAULT '[]'::jsonb,
  "bcc_emails" jsonb DEFAULT '[]'::jsonb,
  "from_email" varchar(255) NOT NULL,
  "subject" text NOT NULL,
  "body_html" text,
  "body_text" text,
  "email_type" varchar(50) NOT NULL,
  "scheduled_for" timestamp with time zone NOT NULL,
  "status" varchar(30) NOT NULL DEFAULT 'queued',
  "send_attempts" integer NOT NULL DEFAULT 0,
  "max_send_attempts" integer NOT NULL DEFAULT 3,
  "is_dead_letter" boolean NOT NULL DEFAULT FALSE,
  "dead_lettered_at" timestamp with time zone,
  "failure_reason" text,
  "approved_at" timestamp with time zone,
  "sent_at" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "provider_connections" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "provider" varchar(50) NOT NULL,
  "external_account_id" varchar(255) NOT NULL,
  "email" varchar(255) NOT NULL,
  "display_name" varchar(255),
  "has_mail" boolean NOT NULL DEFAULT FALSE,
  "has_calendar" boolean NOT NULL DEFAULT FALSE,
  "has_contacts" boolean NOT NULL DEFAULT FALSE,
  "state" varchar(30) NOT NULL DEFAULT 'active',
  "sync_state" varchar(30) DEFAULT 'idle',
  "is_default_mail" boolean DEFAULT FALSE,
  "is_default_calendar" boolean DEFAULT FALSE,
  "consecutive_failures" integer NOT NULL DEFAULT 0,
  "last_failure_at" timestamp with time zone,
  "last_failure_category" varchar(50),
  "state_reason" text,
  "state_changed_at" timestamp with time zone,
  "scopes" text[],
  "token_expires_at" timestamp with time zone,
  "last_refreshed_at" timestamp with time zone,
  "refresh_version" integer DEFAULT 0,
  "last_synced_mail_at" timestamp with time zone,
  "last_synced_calendar_at" timestamp with time zone,
  "last_webhook_received_at" timestamp with time zone,
  "sync_locked_until" timestamp with time zone,
  "deactivated_at" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "mcp_connections" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "workspace_id" uuid NOT NULL,
  "user_id" uuid NOT NULL,
  "server_kind" varchar(50) NOT NULL,
  "server_url" text NOT NULL,
  "auth_credentials_vault_id" uuid,
  "scopes" text[],
  "status" varchar(20) NOT NULL DEFAULT 'active',
  "capabilities" jsonb,
  "last_heartbeat_at" timestamp with time zone,
  "last_used_at" timestamp with time zone,
  "error_reason" text,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "chat_conversations" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "title" varchar(500),
  "is_archived" integer NOT NULL DEFAULT 0,
  "metadata" jsonb DEFAULT '{}'::jsonb,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "intents" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "kind" varchar(20) NOT NULL DEFAULT 'custom',
  "statement" varchar(200) NOT NULL,
  "label" varchar(40),
  "facets" jsonb,
  "status" varchar(20) NOT NULL DEFAULT 'proposed',
  "created_via" varchar(20) NOT NULL,
  "confirmed_at" timestamp with time zone,
  "sort_order" integer NOT NULL DEFAULT 0,
  "last_progress_at" timestamp with time zone,
  "done_at" timestamp with time zone,
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "intent_targets" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "intent_id" uuid NOT NULL,
  "target_kind" varchar(20) NOT NULL,
  "target_id" uuid,
  "query_text" varchar(200),
  "resolved_from" varchar(40),
  "status" varchar(20) NOT NULL DEFAULT 'open',
  "sync_version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "fleet_jobs" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "kind" text NOT NULL,
  "status" text NOT NULL DEFAULT 'queued',
  "origin" text NOT NULL,
  "contact_id" uuid,
  "payload" jsonb DEFAULT '{}'::jsonb,
  "agent_tool_call_id" uuid,
  "approval_ref" uuid,
  "ask_item_id" uuid,
  "mcp_approval_id" uuid,
  "claimed_by_device" uuid,
  "claim_expires_at" timestamp with time zone,
  "provider_started_at" timestamp with time zone,
  "attempt_count" integer DEFAULT 0,
  "dispatch_scope" text DEFAULT 'capability',
  "initiating_device_id" uuid,
  "result_summary" text,
  "result_json" jsonb,
  "result_hash" varchar(64),
  "error_code" text,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "finished_at" timestamp with time zone,
  "execute_by" timestamp with time zone
);

CREATE TABLE IF NOT EXISTS "workspaces" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "name" varchar(255) NOT NULL,
  "owner_id" uuid NOT NULL,
  "is_personal" boolean NOT NULL DEFAULT TRUE,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "workspace_members" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "workspace_id" uuid NOT NULL,
  "user_id" uuid NOT NULL,
  "role" varchar(20) NOT NULL DEFAULT 'member',
  "invited_at" timestamp with time zone,
  "joined_at" timestamp with time zone,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "contact_lists" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "name" varchar(255) NOT NULL,
  "color" varchar(20),
  "icon" varchar(50),
  "type" varchar(30) NOT NULL DEFAULT 'manual',
  "smart_rules" jsonb,
  "sort_order" integer NOT NULL DEFAULT 0,
  "version" integer NOT NULL DEFAULT 1,
  "created_at" timestamp with time zone NOT NULL DEFAULT now(),
  "updated_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);

CREATE TABLE IF NOT EXISTS "contact_list_members" (
  "id" uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  "list_id" uuid NOT NULL,
  "user_id" uuid NOT NULL,
  "workspace_id" uuid NOT NULL,
  "member_type" varchar(20) NOT NULL DEFAULT 'contact',
  "contact_id" uuid,
  "company_id" uuid,
  "email" varchar(255),
  "domain" varchar(255),
  "capture_source" text,
  "added_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp(),
  "version" integer NOT NULL DEFAULT 1
);

CREATE TABLE IF NOT EXISTS "member_invite_occupancy" (
  "id" bigint PRIMARY KEY,
  "owner_id" uuid NOT NULL,
  "slot" integer NOT NULL,
  "state" text NOT NULL,
  "created_at" timestamp with time zone NOT NULL
);

DO $zenqo_install$
BEGIN
  IF pg_catalog.to_regprocedure('public.zenqo_mailbox_reference_ids_v1(text)') IS NULL THEN
    EXECUTE $zenqo_definition$
CREATE FUNCTION public.zenqo_mailbox_reference_ids_v1(header text) RETURNS text[]
LANGUAGE sql IMMUTABLE PARALLEL SAFE SET search_path = pg_catalog
AS $zenqo_body$
  SELECT CASE
    WHEN header IS NULL OR header = '' THEN '{}'::text[]
    WHEN header COLLATE "C" ~ '<[^>]+>' THEN ARRAY(
      SELECT found[1]
      FROM regexp_matches(header COLLATE "C", '<[^>]+>', 'g') WITH ORDINALITY AS matches(found, place)
      ORDER BY place
    )
    ELSE array_remove(regexp_split_to_array(header COLLATE "C", '[	
                  　﻿]+'), '')
  END
$zenqo_body$
$zenqo_definition$;
  END IF;
END
$zenqo_install$;

DO $zenqo_install$
BEGIN
  IF pg_catalog.to_regprocedure('public.zenqo_mailbox_reference_keys_v1(text)') IS NULL THEN
    EXECUTE $zenqo_definition$
CREATE FUNCTION public.zenqo_mailbox_reference_keys_v1(header text) RETURNS text[]
LANGUAGE sql IMMUTABLE PARALLEL SAFE SET search_path = pg_catalog
AS $zenqo_body$
  SELECT ARRAY(
    SELECT md5(id)
    FROM unnest(public.zenqo_mailbox_reference_ids_v1(header)) WITH ORDINALITY AS ids(id, place)
    ORDER BY place
  )
$zenqo_body$
$zenqo_definition$;
  END IF;
END
$zenqo_install$;

CREATE INDEX IF NOT EXISTS "contacts_lx_0dd30613_idx" ON "contacts" ("user_id", "workspace_id", (last_touch_at) DESC NULLS LAST, "full_name", "id") WHERE is_archived = false AND is_self = false;

CREATE INDEX IF NOT EXISTS "contacts_lx_6a3cf2b6_idx" ON "contacts" ("is_archived", "is_self", "last_touch_at" DESC);

CREATE INDEX IF NOT EXISTS "contacts_lx_df552a99_idx" ON "contacts" ("last_touch_at") WHERE last_touch_at IS NOT NULL;

CREATE INDEX IF NOT EXISTS "contacts_lx_c7c559d4_idx" ON "contacts" ("current_company_gid", "last_touch_at" DESC);

CREATE INDEX IF NOT EXISTS "contacts_lx_8a3fbee6_idx" ON "contacts" ("latitude", "longitude") WHERE latitude IS NOT NULL AND longitude IS NOT NULL;

CREATE INDEX IF NOT EXISTS "user_companies_lx_bd512652_idx" ON "user_companies" ("user_id", "workspace_id", "is_watchlisted" DESC, "contact_count" DESC, (company_name) NULLS LAST, "id");

CREATE INDEX IF NOT EXISTS "user_companies_lx_8b609948_idx" ON "user_companies" ("is_watchlisted" DESC, "contact_count" DESC, "company_name");

CREATE INDEX IF NOT EXISTS "linkedin_profile_changes_lx_285161bb_idx" ON "linkedin_profile_changes" ("contact_id", "detected_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "identity_review_items_lx_3cc04349_idx" ON "identity_review_items" ("user_id", "workspace_id", "last_seen_at" DESC, "id") WHERE status = 'open';

CREATE INDEX IF NOT EXISTS "discovery_needs_lx_593961c8_idx" ON "discovery_needs" ("user_id", "workspace_id", "updated_at" DESC, "id");

CREATE INDEX IF NOT EXISTS "discovery_matches_lx_01c188f6_idx" ON "discovery_matches" ("user_id", "workspace_id", "need_id", "state", "id");

CREATE INDEX IF NOT EXISTS "ledger_items_lx_c483766e_idx" ON "ledger_items" ("user_id", "workspace_id", "status", "direction", "last_activity_at" DESC, "id") WHERE status = 'open';

CREATE INDEX IF NOT EXISTS "contact_notes_lx_5deda929_idx" ON "contact_notes" ("contact_id", "created_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "company_notes_lx_c9a0bcb0_idx" ON "company_notes" ("company_id", "created_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "tasks_lx_23085ee4_idx" ON "tasks" ("completed", "sort_order" DESC, "created_at" DESC);

CREATE INDEX IF NOT EXISTS "snoozed_items_lx_a1d5b5ad_idx" ON "snoozed_items" ("entity_type", "entity_id", "status");

CREATE INDEX IF NOT EXISTS "snoozed_items_lx_027e4bb7_idx" ON "snoozed_items" ("status", "snooze_until");

CREATE INDEX IF NOT EXISTS "feed_events_lx_056cf426_idx" ON "feed_events" ("is_dismissed", "is_pinned" DESC, "created_at" DESC) WHERE is_dismissed = false;

CREATE INDEX IF NOT EXISTS "feed_events_lx_50a54bac_idx" ON "feed_events" ("contact_id", "is_dismissed", "created_at" DESC);

CREATE INDEX IF NOT EXISTS "calendar_events_lx_947d40f3_idx" ON "calendar_events" ("start_time", "end_time", "status");

CREATE INDEX IF NOT EXISTS "calendar_event_attendees_lx_c0ba3578_idx" ON "calendar_event_attendees" ("event_id");

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_47901039_idx" ON "mailbox_messages" ("conversation_id", "received_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_274edecd_idx" ON "mailbox_messages" ("folder", "is_deleted", "received_at" DESC);

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_20f3d1b4_idx" ON "mailbox_messages" ("split_category", "folder", "received_at" DESC);

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_08106654_idx" ON "mailbox_messages" ("is_starred", "is_deleted") WHERE is_starred = true;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_86edd67f_idx" ON "mailbox_messages" ("thread_id", "received_at" DESC);

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_d87c9385_idx" ON "mailbox_messages" ("from_contact_id");

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_03fca510_idx" ON "mailbox_messages" ((COALESCE(received_at, sent_at)) DESC NULLS LAST) WHERE is_deleted = false AND folder = 'inbox' AND (split_category = 'focused' OR split_category IS NULL);

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_d9df83a5_idx" ON "mailbox_messages" ((COALESCE(received_at, sent_at)) DESC NULLS LAST) WHERE is_deleted = false AND folder = 'inbox' AND split_category = 'other';

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_f8c75d80_idx" ON "mailbox_messages" ("received_at" DESC) WHERE body_html IS NULL AND body_text IS NULL AND is_deleted = false;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_fd441ed9_idx" ON "mailbox_messages" ((pg_catalog.md5("rfc_message_id")), "connection_id") WHERE is_deleted = false;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_aeecf61b_idx" ON "mailbox_messages" ((pg_catalog.md5("in_reply_to")), "connection_id") WHERE is_deleted = false;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_2027bcd4_idx" ON "mailbox_messages" USING GIN ((public.zenqo_mailbox_reference_keys_v1("references"))) WHERE is_deleted = false;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_59be808d_idx" ON "mailbox_messages" ("user_id", "workspace_id", "folder", (delivery_sort_at) DESC NULLS LAST, "id" DESC) WHERE is_deleted = false;

CREATE INDEX IF NOT EXISTS "mailbox_messages_lx_ea6934be_idx" ON "mailbox_messages" ("user_id", "workspace_id", "connection_id", "thread_id", (COALESCE(received_at, sent_at, created_at)) NULLS LAST, "id") WHERE is_deleted = false;

CREATE INDEX IF NOT EXISTS "mail_threads_lx_e44b0e42_idx" ON "mail_threads" ("last_message_at" DESC, "id" DESC) WHERE eligible = true AND superseded_by IS NULL;

CREATE INDEX IF NOT EXISTS "mail_threads_lx_5bd0c328_idx" ON "mail_threads" ("has_inbox", "last_message_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "mail_threads_lx_f7de288a_idx" ON "mail_threads" ("needs_you", "last_message_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "mail_threads_lx_83437cbc_idx" ON "mail_threads" ("waiting", "last_message_at" DESC, "id" DESC);

CREATE INDEX IF NOT EXISTS "mail_threads_lx_d54aa74c_idx" ON "mail_threads" ("connection_id", "thread_id");

CREATE INDEX IF NOT EXISTS "attention_lx_efdef1bb_idx" ON "attention" ("last_message_at" DESC, "id");

CREATE INDEX IF NOT EXISTS "attention_lx_d8d4e45e_idx" ON "attention" ("conversation_key", "user_id", "workspace_id", "source");

CREATE INDEX IF NOT EXISTS "provider_connections_lx_1f31ab6f_idx" ON "provider_connections" ("has_mail", "state", "deactivated_at");

CREATE INDEX IF NOT EXISTS "contact_list_members_lx_7b94bdc4_idx" ON "contact_list_members" ("contact_id");

CREATE INDEX IF NOT EXISTS "contact_list_members_lx_4050e138_idx" ON "contact_list_members" ("list_id");

CREATE INDEX IF NOT EXISTS "member_invite_occupancy_lx_d9ca4b3b_idx" ON "member_invite_occupancy" ("owner_id", "slot") WHERE state <> 'revoked';
