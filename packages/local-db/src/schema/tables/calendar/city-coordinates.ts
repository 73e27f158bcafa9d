import { defineTable, integer, NOW, numeric, RANDOM_UUID, timestamp, uuid, varchar } from '../../table-declaration.ts'

/** Cache of geocoded places. */
export const cityCoordinates = defineTable(
  'city_coordinates',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    cache_key: varchar(500, { notNull: true, unique: true }),
    latitude: numeric(10, 8),
    longitude: numeric(11, 8),
    /** 0 to 1 */
    confidence: numeric(3, 2),
    city: varchar(255),
    country: varchar(255),
    formatted_address: varchar(500),
    hit_count: integer({ notNull: true, default: 0 }),
    created_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [['cache_key']] },
)
