/** Ids of the products that stand for the lowest fee of a scheduled delivery, and for express delivery, in the cart. */
export const DELIVERY_PRODUCTS = { scheduled: 9001, express: 9002 };

/** The possible fees of a scheduled delivery, each by the id of the product that stands for it in the cart. */
export const FEES: Record<number, number> = { 9001: 19.9, 9003: 24.9, 9004: 29.9, 9005: 34.9 };
/** How much more a delivery in the evening costs. */
export const EVENING = 5;
export const feeProduct = (price: number) => Number(Object.keys(FEES).find(id => FEES[Number(id)] === price));

export interface Area {
  id: number;
  name: string;
  /** The cities and postal codes by which shoppers find the area. */
  names: { name: string }[];
  /** 1 delivery, 2 pickup, 3 delivery of a cart that the shopper has filled in the branch, 5 express delivery. */
  deliveryTypeId: number;
  isDefault?: boolean;
  deliveryProduct_Id?: number;
  deliveryMinimumCost?: number;
  retailerProductDeliveryPrice?: number;
  /** The fee for a delivery in the evening, if prices aren't in shekels. */
  eveningPrice?: number;
  /** The highest number of products in an order to this area. */
  deliveryItemsLimit?: number;
  /** Whether the area offers express delivery in addition to its normal slots. */
  hasExpress?: boolean;
  /** Whether parcel carriers deliver the orders, instead of the shop itself. */
  isShipped?: boolean;
}

export interface Branch {
  id: number;
  name: string;
  location: string;
  city: string;
  lat: number;
  lon: number;
  areas: Area[];
  [field: string]: unknown;
}

export function delivery(id: number, name: string, cities: string, price: number, more: Partial<Area> = {}): Area {
  return {
    id,
    name,
    names: [name, ...cities.split(', ')].map(each => ({ name: each })),
    deliveryTypeId: 1,
    deliveryProduct_Id: feeProduct(price),
    deliveryMinimumCost: 60,
    retailerProductDeliveryPrice: price,
    ...more,
  };
}

export const EXPRESS_FEE = 34.9;
export const express = { deliveryTypeId: 5, deliveryProduct_Id: DELIVERY_PRODUCTS.express, deliveryMinimumCost: 30 };

/** Returns an area for the delivery of carts that shoppers have filled in the branch. */
const pickAndGo = (id: number, name: string, cities: string): Area => ({
  ...delivery(id, name, cities, 19.9),
  deliveryTypeId: 3,
});

export const pickup = (id: number, name: string): Area => ({ id, name, names: [{ name }], deliveryTypeId: 2 });

/** Defaults for the fields of a branch. */
export const branchDetails = {
  isDisabled: false,
  isOnline: true,
  isInstitutional: false,
  email: 'hello@greenbasket.example',
  openHours: 'Sun–Thu 07:30–22:00, Fri 07:00–15:00, Sat closed',
  accessibility: 'Step-free entrance, accessible parking, hearing loop at the service desk',
  settings: {},
};

export const branches: Branch[] = [
  {
    ...branchDetails,
    id: 1,
    name: 'Green Basket Tel Aviv',
    location: 'Dizengoff St 120',
    city: 'Tel Aviv',
    zipCode: '6433222',
    phone: '03-555-0142',
    lat: 32.0809,
    lon: 34.7739,
    isDefault: true,
    areas: [
      delivery(101, 'Tel Aviv', 'תל אביב, Tel Aviv-Yafo, תל אביב-יפו, Jaffa, יפו, 6433222, 6801294', 19.9, {
        isDefault: true,
      }),
      delivery(102, 'Ramat Gan', 'רמת גן, Givatayim, גבעתיים, Bnei Brak, בני ברק, 5252007', 24.9),
      delivery(103, 'Herzliya', "הרצליה, Ramat HaSharon, רמת השרון, Ra'anana, רעננה, 4673300", 29.9, {
        deliveryMinimumCost: 120,
      }),
      delivery(107, 'Mitzpe Ramon', 'מצפה רמון, 8060000', 24.9, { isShipped: true }),
      delivery(104, 'Tel Aviv Express', 'Tel Aviv, תל אביב, 6433222', EXPRESS_FEE, express),
      pickAndGo(108, 'Tel Aviv, from the store', 'Tel Aviv, תל אביב, Ramat Gan, רמת גן, 6433222, 5252007'),
      pickup(105, 'Dizengoff store, service desk'),
      { ...pickup(106, 'Savidor station lockers'), deliveryItemsLimit: 12 },
    ],
  },
  {
    ...branchDetails,
    id: 2,
    name: 'Green Basket Haifa',
    location: 'Moriah Ave 51',
    city: 'Haifa',
    zipCode: '3461400',
    phone: '04-555-0178',
    lat: 32.7996,
    lon: 34.9868,
    isDefault: false,
    areas: [
      delivery(201, 'Haifa', 'חיפה, Nesher, נשר, Tirat Carmel, טירת כרמל, 3461400', 19.9, { isDefault: true }),
      delivery(202, 'The Krayot', 'הקריות, Kiryat Bialik, קריית ביאליק, Kiryat Motzkin, קריית מוצקין, 2720009', 24.9),
      pickup(203, 'Carmel Centre store'),
    ],
  },
];
