import type { Culture } from '../../translations/languages';

type ByCulture<T> = Partial<Record<Culture, T>>;

interface Line {
  able?: boolean;
  value?: string;
  color?: string;
}

/** The sections of a contact page that the retailer has designed. */
export const CONTACT_US_ENUM = {
  BACKGROUND: 'background',
  MAIN_TEXT: 'main-text',
  COMMUNICATIONS_TYPES: 'communications-types',
  LEAVE_A_MESSAGE: 'leave-a-message',
} as const;

export interface Section {
  type: (typeof CONTACT_US_ENUM)[keyof typeof CONTACT_US_ENUM];
  able?: boolean;
  sort?: number;
}

/** A way to contact the retailer, with a title and a link. */
export interface Channel {
  logo?: string;
  accessibilityImage?: string;
  backgroundColor?: string;
  title?: { value?: string; color?: string };
  url?: string;
}

export interface ContactUsPageDesign {
  layout?: Section[];
  background?: { mobile?: { image?: string; color?: string }; desktop?: { description?: string } };
  'main-text'?: ByCulture<{ title?: Line; subtitle?: Line }>;
  'communications-types'?: ByCulture<Channel>[];
  'leave-a-message'?: ByCulture<{
    isUseBackgroundColor?: boolean;
    backgroundColor?: string;
    title?: Line;
    selection?: { components?: { name: string; value?: string; is_mandatory?: boolean }[]; color?: string };
    icon?: string;
    messageSendTitle?: Line;
    messageSendSubtitle?: Line;
  }>;
}
