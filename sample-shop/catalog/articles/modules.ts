/** Function modules and displays. The form of a line: see `read-articles.ts`. */
export const modules = `
# relay-modules
ماژول رله ۵ ولت با اپتوکوپلر | RELAY-5V | 48 | 96 | pcb blue 50x26 pins=VCC,GND,IN parts=relay+term:3 | ولتاژ کاری: ۵ ولت؛ جریان کنتاکت: ۱۰ آمپر؛ تحریک: سطح پایین؛ جداسازی: اپتوکوپلر | رله، relay | code=relay files=yes models=تعداد کانال
+ ۱ کانال | 48 |
+ ۲ کانال | 82 | pcb blue 50x38 parts=relay+relay+term:3+term:3
+ ۴ کانال | 145 | pcb blue 75x55 parts=relay*4+term:3*3
+ ۸ کانال | 268 | pcb blue 138x55 parts=relay*8+term:3*6
ماژول رله ۱۲ ولت با اپتوکوپلر | RELAY-12V | 52 | 74 | pcb blue 50x26 pins=VCC,GND,IN parts=relay+term:3 | ولتاژ کاری: ۱۲ ولت؛ جریان کنتاکت: ۱۰ آمپر؛ جداسازی: اپتوکوپلر | رله، relay | code=relay models=تعداد کانال
+ ۱ کانال | 52 |
+ ۲ کانال | 92 | pcb blue 50x38 parts=relay+relay+term:3+term:3
+ ۴ کانال | 158 | pcb blue 75x55 parts=relay*4+term:3*3
ماژول رلهٔ حالت جامد | SSR-G3MB-2 | 198 | 52 | pcb green 55x33 pins=DC+,DC-,CH1,CH2 parts=black+black+term:2+term:2 | ولتاژ کاری: ۵ ولت؛ بار: ۲۴۰ ولت متناوب، ۲ آمپر؛ کانال: ۲ عدد | رله، ssr | code=relay
ماژول رلهٔ وای‌فای با ESP-01S | ESP01-RELAY | 135 | 77 | pcb black 37x25 parts=relay+qfn:8266+term:3 | ولتاژ کاری: ۵ ولت؛ بی‌سیم: وای‌فای؛ کانال: ۱ عدد | رله، وای فای، هوشمند | code=wifi
ماژول تایمر با رله و نمایشگر | XY-J02 | 165 | 65 | pcb white 62x38 parts=segment+relay+term:3 | ولتاژ کاری: ۶ تا ۳۰ ولت؛ زمان: ۰٫۱ ثانیه تا ۹۹۹ دقیقه | تایمر، رله |
# motor-drivers
درایور موتور دوکاناله با هیت‌سینک | L298N | 118 | 95 | pcb red 43x43 pins=ENA,IN1,IN2,IN3,IN4,ENB parts=heatsink+ecap+term:2+term:3 | کانال: ۲ موتور DC یا یک استپر؛ جریان: ۲ آمپر؛ ولتاژ موتور: ۵ تا ۳۵ ولت | درایور موتور | code=motor files=yes
درایور موتور کوچک دوکاناله | TB6612FNG | 128 | 78 | pcb red 20x20 rows=8 parts=so:TB6612 | کانال: ۲ عدد؛ جریان: ۱٫۲ آمپر؛ ولتاژ موتور: ۲٫۵ تا ۱۳٫۵ ولت | درایور موتور | code=motor
درایور موتور مینی | DRV8833 | 58 | 72 | pcb purple 18x16 rows=6 parts=qfn:8833 | کانال: ۲ عدد؛ جریان: ۱٫۵ آمپر؛ ولتاژ موتور: ۲٫۷ تا ۱۰٫۸ ولت | درایور موتور | code=motor
درایور موتور قدرتمند ۴۳ آمپر | BTS7960 | 298 | 80 | pcb blue 50x50 pins=RPWM,LPWM,R_EN,L_EN,VCC,GND parts=heatsink+term:4 | جریان: ۴۳ آمپر؛ ولتاژ موتور: ۵٫۵ تا ۲۷ ولت | درایور موتور، ibt-2 | code=motor
درایور استپر با هیت‌سینک | A4988 | 68 | 89 | pcb red 20x15 rows=8 parts=qfn:4988+pot | جریان: ۲ آمپر؛ ریزپله: تا یک‌شانزدهم؛ ولتاژ موتور: ۸ تا ۳۵ ولت | استپر، سی ان سی، پرینتر سه بعدی | code=stepper files=yes
درایور استپر با ریزپلهٔ یک‌سی‌ودوم | DRV8825 | 88 | 79 | pcb purple 20x15 rows=8 parts=qfn:8825+pot | جریان: ۲٫۵ آمپر؛ ریزپله: تا یک‌سی‌ودوم؛ ولتاژ موتور: ۸٫۲ تا ۴۵ ولت | استپر، سی ان سی | code=stepper
درایور استپر بی‌صدا | TMC2209 | 245 | 76 | pcb black 20x15 rows=8 parts=qfn:2209 | جریان: ۲ آمپر؛ ریزپله: تا ۱ به ۲۵۶؛ کار: بی‌صدا | استپر، پرینتر سه بعدی | code=stepper
درایور استپر صنعتی | TB6600 | 545 | 75 | driverbox black | جریان: ۴ آمپر؛ ولتاژ: ۹ تا ۴۲ ولت؛ ریزپله: تا یک‌سی‌ودوم | استپر، سی ان سی | code=stepper
ماژول درایور ۱۶ کانالهٔ سروو | PCA9685 | 158 | 81 | pcb blue 62x25 pins=GND,OE,SCL,SDA,VCC,V+ parts=so:9685+header+header | کانال: ۱۶ عدد؛ رابط: I2C؛ دقت: ۱۲ بیت | سروو، pwm | code=servo
ماژول ماسفت برای بار DC | IRF520-MOD | 45 | 68 | pcb black 34x25 pins=SIG,VCC,GND parts=to220+term:2+term:2 | ولتاژ بار: تا ۲۴ ولت؛ جریان: ۵ آمپر | ماسفت، pwm |
ماژول کنترل دور موتور با ولوم | PWM-10A | 135 | 70 | pcb blue 60x35 parts=ecap+to220+pot+term:4 | ولتاژ: ۶ تا ۲۸ ولت؛ جریان: ۱۰ آمپر | دیمر، کنترل دور |
# dc-converters
ماژول کاهندهٔ ولتاژ قابل تنظیم | LM2596 | 58 | 97 | pcb blue 43x21 parts=ecap+toroid+pot+ecap | ورودی: ۴٫۵ تا ۴۰ ولت؛ خروجی: ۱٫۲ تا ۳۷ ولت؛ جریان: ۳ آمپر | رگولاتور، مبدل کاهنده، buck | files=yes models=نمایشگر
+ بدون نمایشگر | 58 |
+ با ولت‌متر | 118 | pcb blue 61x34 parts=ecap+toroid+segment+pot+ecap
ماژول کاهندهٔ مینی ۳ آمپر | MP1584 | 42 | 84 | pcb blue 22x17 parts=so:1584+toroid+pot | ورودی: ۴٫۵ تا ۲۸ ولت؛ خروجی: ۰٫۸ تا ۲۰ ولت؛ جریان: ۳ آمپر | رگولاتور، buck |
ماژول افزایندهٔ ولتاژ | XL6009 | 62 | 86 | pcb blue 43x21 parts=ecap+toroid+pot+ecap | ورودی: ۳ تا ۳۲ ولت؛ خروجی: ۵ تا ۳۵ ولت؛ جریان: ۴ آمپر | افزاینده، boost |
ماژول افزایندهٔ ۲ آمپر کوچک | MT3608 | 32 | 82 | pcb blue 36x17 parts=so:MT3608+toroid+pot | ورودی: ۲ تا ۲۴ ولت؛ خروجی: تا ۲۸ ولت؛ جریان: ۲ آمپر | افزاینده، boost |
ماژول کاهندهٔ ۵ آمپر با کنترل جریان | XL4015 | 98 | 80 | pcb blue 54x24 parts=ecap+toroid+pot+pot+ecap | ورودی: ۴ تا ۳۸ ولت؛ خروجی: ۱٫۲۵ تا ۳۶ ولت؛ جریان: ۵ آمپر | شارژر، buck |
ماژول کاهندهٔ ۳۰۰ وات | XL4016E1 | 265 | 63 | pcb green 60x52 parts=ecap+toroid+heatsink+pot+ecap | ورودی: ۵ تا ۴۰ ولت؛ جریان: ۹ آمپر | buck |
ماژول تغذیهٔ بردبورد | MB102-PSU | 58 | 85 | pcb black 53x32 rows=4 parts=jack+usba+switch+ecap | ورودی: ۶٫۵ تا ۱۲ ولت؛ خروجی: ۳٫۳ و ۵ ولت | بردبورد |
منبع تغذیهٔ قابل تنظیم با نمایشگر رنگی | DPS5005 | 1850 | 59 | panelmeter black | ورودی: ۶ تا ۵۵ ولت؛ خروجی: صفر تا ۵۰ ولت؛ جریان: ۵ آمپر | منبع تغذیه |
ماژول مبدل ایزولهٔ برق شهر | HLK-PM01 | 285 | 83 | brick blue label=HLK-PM01 | ورودی: ۱۰۰ تا ۲۴۰ ولت متناوب؛ خروجی: ۵ ولت؛ توان: ۳ وات | تغذیه، هایلینک، ac dc | models=ولتاژ خروجی
+ ۳٫۳ ولت | 285 |
+ ۵ ولت | 285 |
+ ۱۲ ولت | 298 |
# audio-modules
ماژول پخش MP3 با کارت حافظه | DFPLAYER-MINI | 98 | 90 | pcb black 20x20 rows=8 parts=sd+so:YX5200 | حافظه: کارت microSD تا ۳۲ گیگابایت؛ خروجی: بلندگوی ۳ وات؛ رابط: سریال | ام پی تری، پخش صدا، mp3 | code=mp3 files=yes
ماژول تقویت‌کنندهٔ ۳ وات دوکاناله | PAM8403 | 28 | 88 | pcb red 21x18 pins=L,G,R parts=so:8403 | توان: ۳ وات در هر کانال؛ تغذیه: ۲٫۵ تا ۵ ولت | امپلی فایر، آمپلی فایر |
ماژول تقویت‌کنندهٔ ۵۰ وات با بلوتوث | TPA3116-BT | 545 | 62 | pcb green 70x50 parts=heatsink+ecap+ecap+jack+term:4 | توان: ۵۰ وات در هر کانال؛ تغذیه: ۱۲ تا ۲۴ ولت | آمپلی فایر، بلوتوث |
ماژول تقویت‌کننده با ورودی I2S | MAX98357A | 115 | 64 | pcb blue 18x17 pins=LRC,BCLK,DIN,GAIN,SD,GND,VIN parts=qfn:98357+term:2 | توان: ۳ وات؛ ورودی: I2S | آمپلی فایر، esp32 |
ماژول میکروفن دیجیتال | INMP441 | 158 | 66 | pcb black 14x14 pins=SCK,WS,LR,SD,VDD,GND parts=metal | خروجی: I2S؛ ولتاژ کاری: ۳٫۳ ولت | میکروفون، میکروفن، esp32 |
ماژول میکروفن با تقویت‌کننده | MAX9814 | 98 | 71 | pcb purple 26x14 pins=AR,OUT,GAIN,VDD,GND parts=mic+qfn:9814 | بهره: ۴۰ تا ۶۰ دسی‌بل، خودکار؛ ولتاژ کاری: ۲٫۷ تا ۵٫۵ ولت | میکروفون، میکروفن |
بازر اکتیو ۵ ولت | BUZZER-12MM | 9 | 86 | buzzer | ولتاژ: ۵ ولت؛ بسامد: ۲٫۳ کیلوهرتز؛ قطر: ۱۲ میلی‌متر | بازر، بیزر، buzzer | code=blink models=نوع
+ اکتیو | 9 |
+ پسیو | 9 |
بلندگوی ۸ اهم | SPK-8R | 42 | 69 | speaker 40 | امپدانس: ۸ اهم؛ جنس: کاغذی با مگنت | اسپیکر، speaker | models=اندازه
+ ۰٫۵ وات ۲۹ میلی‌متر | 28 | speaker 29
+ ۲ وات ۴۰ میلی‌متر | 42 |
+ ۳ وات ۵۰ میلی‌متر | 68 | speaker 50
ماژول ضبط و پخش صدای ۱۰ ثانیه‌ای | ISD1820 | 95 | 57 | pcb red 38x43 parts=so:ISD1820+mic+button+button | مدت: ۱۰ ثانیه؛ تغذیه: ۳ تا ۵ ولت | ضبط صدا |
# memory-clock
ماژول ساعت دقیق با حافظه | DS3231 | 118 | 93 | pcb blue 38x22 pins=32K,SQW,SCL,SDA,VCC,GND parts=coin+so:DS3231 | دقت: دو دقیقه در سال؛ رابط: I2C؛ حافظه: AT24C32 | ساعت، rtc، تایمر | code=rtc files=yes
ماژول ساعت ارزان با باتری پشتیبان | DS1302 | 42 | 72 | pcb blue 44x23 pins=VCC,GND,CLK,DAT,RST parts=coin+dip:1302 | رابط: سه‌سیمه؛ باتری: CR2032 | ساعت، rtc | code=rtc
ماژول ساعت با رابط I2C | DS1307-MOD | 58 | 70 | pcb blue 27x28 pins=DS,SCL,SDA,VCC,GND parts=coin+so:1307 | رابط: I2C؛ حافظه: AT24C32 | ساعت، rtc | code=rtc
ماژول کارت حافظهٔ microSD | SD-MICRO | 32 | 87 | pcb blue 42x24 pins=CS,SCK,MOSI,MISO,VCC,GND parts=sd+so:125 | رابط: SPI؛ ولتاژ کاری: ۵ ولت | مموری، sd card | code=sd
ماژول حافظهٔ EEPROM | AT24C256-MOD | 45 | 58 | pcb blue 31x18 pins=VCC,GND,SCL,SDA parts=so:24C256 | ظرفیت: ۲۵۶ کیلوبیت؛ رابط: I2C | eeprom |
ماژول گسترش پایه با رابط I2C | PCF8574 | 48 | 75 | pcb blue 41x19 pins=GND,VCC,SDA,SCL parts=so:8574+pot | پایه: ۸ عدد؛ رابط: I2C | مبدل lcd، i2c | models=کاربرد
+ مبدل LCD کاراکتری | 48 |
+ گسترش ورودی و خروجی | 65 | red
ماژول مبدل آنالوگ به دیجیتال ۱۶ بیتی | ADS1115 | 158 | 79 | pcb blue 28x18 pins=V,G,SCL,SDA,ADDR,ALRT,A0,A1,A2,A3 parts=so:1115 | دقت: ۱۶ بیت؛ کانال: ۴ عدد؛ رابط: I2C | adc | code=analog
ماژول مبدل دیجیتال به آنالوگ | MCP4725 | 98 | 62 | pcb red 16x15 pins=OUT,GND,SCL,SDA,VCC parts=so:4725 | دقت: ۱۲ بیت؛ رابط: I2C | dac |
کی‌پد ماتریسی غشایی | KEYPAD-MX | 42 | 80 | keypad blue 4 | چینش: ماتریسی؛ اتصال: کابل فلت | کی پد، صفحه کلید، keypad | models=تعداد کلید
+ ۱۲ کلید | 38 | keypad blue 3
+ ۱۶ کلید | 42 |
ماژول جوی‌استیک دومحوره | KY-023 | 42 | 78 | pcb black 34x26 pins=GND,+5V,VRX,VRY,SW parts=joystick | محور: ۲ عدد؛ خروجی: آنالوگ؛ ولتاژ کاری: ۵ ولت | جوی استیک، دسته | code=analog
# character-lcd
نمایشگر کاراکتری ۱۶ در ۲ | LCD-1602 | 128 | 96 | lcd blue 80x36 rows=2 cols=16 | چینش: ۱۶ حرف در ۲ سطر؛ ولتاژ کاری: ۵ ولت؛ کنترلر: HD44780 | ال سی دی، نمایشگر، lcd 2x16 | code=lcd files=yes models=رنگ نور
+ آبی | 128 | blue
+ سبز | 122 | green
+ آبی با مبدل I2C | 175 | blue
نمایشگر کاراکتری ۲۰ در ۴ | LCD-2004 | 268 | 84 | lcd blue 98x60 rows=4 cols=20 | چینش: ۲۰ حرف در ۴ سطر؛ ولتاژ کاری: ۵ ولت؛ کنترلر: HD44780 | ال سی دی، نمایشگر، lcd 4x20 | code=lcd models=رنگ نور
+ آبی | 268 | blue
+ سبز | 262 | green
نمایشگر گرافیکی ۱۲۸ در ۶۴ | LCD-12864 | 398 | 70 | lcd blue 93x70 rows=6 cols=18 | وضوح: ۱۲۸ در ۶۴ نقطه؛ کنترلر: ST7920 | ال سی دی گرافیکی، glcd | code=lcd
نمایشگر نوکیا ۸۴ در ۴۸ | PCD8544 | 145 | 68 | lcd grey 45x45 rows=4 cols=9 | وضوح: ۸۴ در ۴۸ نقطه؛ رابط: SPI؛ ولتاژ کاری: ۳٫۳ ولت | نوکیا ۵۱۱۰، nokia 5110 |
# oled-displays
نمایشگر OLED ۰٫۹۶ اینچ | SSD1306-096 | 165 | 97 | oled 27x27 | وضوح: ۱۲۸ در ۶۴ نقطه؛ رابط: I2C؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | او ال ای دی، نمایشگر، oled | code=oled files=yes models=رنگ نوشته
+ سفید | 165 | ink=white
+ آبی | 165 | ink=blue
+ زرد و آبی | 172 | ink=yellow
نمایشگر OLED ۱٫۳ اینچ | SH1106-13 | 248 | 82 | oled 35x33 | وضوح: ۱۲۸ در ۶۴ نقطه؛ رابط: I2C | او ال ای دی، نمایشگر، oled | code=oled models=رنگ نوشته
+ سفید | 248 | ink=white
+ آبی | 248 | ink=blue
نمایشگر OLED باریک ۰٫۹۱ اینچ | SSD1306-091 | 138 | 73 | oled 38x12 | وضوح: ۱۲۸ در ۳۲ نقطه؛ رابط: I2C | او ال ای دی، نمایشگر، oled | code=oled
نمایشگر OLED رنگی ۰٫۹۵ اینچ | SSD1331 | 345 | 49 | oled 30x28 ink=color | وضوح: ۹۶ در ۶۴ نقطه؛ رابط: SPI؛ رنگ: ۶۵ هزار | او ال ای دی، oled |
# tft-displays
نمایشگر رنگی TFT با رابط SPI | ST7735 | 245 | 83 | tft 56x34 | رابط: SPI؛ ولتاژ کاری: ۳٫۳ ولت؛ رنگ: ۲۶۲ هزار | تی اف تی، نمایشگر رنگی، tft | code=tft models=اندازه
+ ۰٫۹۶ اینچ | 198 | tft 30x24
+ ۱٫۴۴ اینچ | 225 | tft 44x32
+ ۱٫۸ اینچ | 245 |
نمایشگر لمسی ۲٫۸ اینچ | ILI9341-28 | 545 | 85 | tft 86x50 | وضوح: ۳۲۰ در ۲۴۰ نقطه؛ لمس: مقاومتی؛ رابط: SPI | تی اف تی، تاچ، tft | code=tft files=yes
نمایشگر لمسی ۳٫۵ اینچ رزبری پای | MPI3501 | 890 | 71 | tft 85x56 | وضوح: ۴۸۰ در ۳۲۰ نقطه؛ لمس: مقاومتی | رزبری پای، تی اف تی، tft |
نمایشگر لمسی هوشمند سریال | NX4827T043 | 2650 | 60 | tft 120x74 | اندازه: ۴٫۳ اینچ؛ رابط: سریال؛ وضوح: ۴۸۰ در ۲۷۲ نقطه | نکستیون، hmi، نمایشگر سریال |
نمایشگر IPS گرد | GC9A01 | 325 | 67 | tft 46x46 round=yes | اندازه: ۱٫۲۸ اینچ؛ وضوح: ۲۴۰ در ۲۴۰ نقطه؛ رابط: SPI | نمایشگر گرد، tft | code=tft
نمایشگر کاغذ الکترونیکی | EPD-29BW | 1250 | 43 | tft 89x38 ink=paper | اندازه: ۲٫۹ اینچ؛ وضوح: ۲۹۶ در ۱۲۸ نقطه؛ رابط: SPI | e-paper، کاغذ الکترونیکی |
# seven-segment
نمایشگر سون‌سگمنت چهار رقمی | TM1637 | 48 | 88 | segment 42x24 digits=4 pins=CLK,DIO,VCC,GND | رقم: ۴ عدد؛ رابط: دوسیمه؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | سون سگمنت، ساعت، 7segment | code=segment models=رنگ نور
+ قرمز | 48 | ink=red
+ سبز | 52 | ink=green
+ آبی | 55 | ink=blue
سون‌سگمنت تک‌رقمی ۰٫۵۶ اینچ | SEG-056 | 9 | 75 | segment 13x19 digits=1 | رقم: ۱ عدد؛ ارتفاع رقم: ۱۴ میلی‌متر | سون سگمنت، 7segment | models=اتصال
+ آند مشترک | 9 |
+ کاتد مشترک | 9 |
نمایشگر سون‌سگمنت هشت رقمی | MAX7219-8D | 118 | 74 | segment 82x15 digits=8 pins=VCC,GND,DIN,CS,CLK | رقم: ۸ عدد؛ رابط: SPI | سون سگمنت | code=segment
ولت‌متر و آمپرمتر دیجیتال روی پنل | DSN-VC288 | 98 | 81 | panelmeter black small=yes | ولتاژ: صفر تا ۱۰۰ ولت؛ جریان: تا ۱۰ آمپر | ولت متر، آمپر متر |
# dot-matrix
ماژول ماتریسی ۸ در ۸ با درایور | MAX7219-8X8 | 58 | 83 | matrix 32x50 | نقطه: ۸ در ۸؛ رابط: SPI؛ ولتاژ کاری: ۵ ولت | دات ماتریس، dot matrix، تابلو روان | code=matrix models=تعداد
+ یک‌تایی | 58 |
+ چهارتایی | 175 | matrix 128x32
نوار LED حلقه‌ای قابل آدرس‌دهی | WS2812-RING | 85 | 72 | ledring 50 | LED: قابل کنترل تک‌به‌تک؛ ولتاژ کاری: ۵ ولت | نئوپیکسل، neopixel، رینگ | code=neopixel models=تعداد LED
+ ۸ عدد | 68 | ledring 32 count=8
+ ۱۲ عدد | 85 |
+ ۱۶ عدد | 112 | ledring 68 count=16
+ ۲۴ عدد | 158 | ledring 86 count=24
`;
