import { PICTURES } from './pictures.ts';
import { texts } from './texts.ts';

interface Tag {
  id: number;
  /** 1 a diet or other mark, 2 a landing page, 3 express delivery, 4 delivery within days. */
  typeId: number;
  retailerId: number;
  priority: number;
  languages: Record<number, { displayName: string; description: string; iconResourceUrl: string }>;
  /** Whether shoppers can filter the whole shop by the tag. */
  isViewFilter: boolean;
  isActive: boolean;
  specialsCount: number;
}

/** The tags of the products, by the words that stand for them in `products.txt`. */
const marks: Record<string, [id: number, typeId: number, english: string, hebrew: string, drawing: string]> = {
  organic: [1, 1, 'Organic', 'אורגני', 'leafy-green'],
  vegan: [2, 1, 'Vegan', 'טבעוני', 'seedling'],
  'gluten-free': [3, 1, 'Gluten-free', 'ללא גלוטן', 'sheaf-of-rice'],
  'lactose-free': [4, 1, 'Lactose-free', 'ללא לקטוז', 'glass-of-milk'],
  'sugar-free': [5, 1, 'No added sugar', 'ללא תוספת סוכר', 'candy'],
  local: [6, 1, 'Grown nearby', 'תוצרת מקומית', 'tractor'],
  barbecue: [20, 2, 'Barbecue season', 'עונת המנגל', 'meat-on-bone'],
  heavy: [30, 1, 'Heavy', 'כבד', 'package'],
  express: [1088, 3, 'Express delivery', 'משלוח אקספרס', 'high-voltage'],
  'within-days': [1200, 4, 'Delivered within days', 'אספקה תוך ימים', 'calendar'],
};

export const tagIds: Record<string, number | undefined> = Object.fromEntries(
  Object.entries(marks).map(([word, [id]]) => [word, id]),
);

export const tags: Tag[] = Object.values(marks).map(([id, typeId, english, hebrew, drawing], priority) => {
  const names = texts(english, hebrew);
  const language = (displayName: string) => ({
    displayName,
    description: '',
    iconResourceUrl: id === tagIds['heavy'] ? '' : `${PICTURES}/icons/${drawing}.svg`,
  });
  return {
    id,
    typeId,
    retailerId: 1,
    priority,
    languages: { 1: language(names[1]), 2: language(names[2]) },
    isViewFilter: id < 10 || id === 1088,
    isActive: true,
    specialsCount: 0,
  };
});

export const tagType = (id: number) => tags.find(tag => tag.id === id)!.typeId;
